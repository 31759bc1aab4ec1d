import { readFile } from 'node:fs/promises';
import { Hono } from 'hono';
import { sendFile } from '../send-file.ts';

const here = (path: string) => new URL(path, import.meta.url);
const PATTERNS = '../../app/look/art/patterns/';

interface GatewayRequest {
  action: string;
  op: string;
  id?: string;
}

type GatewayReply = { code: number; message?: string; data?: object };

/** The app's cloud: the gateway, and the files that the makers publish without a new build. */
export function createCloud() {
  return new Hono()
    .post('/gateway', async (context) => {
      const origin = new URL(context.req.url).origin;
      return context.json(await answer(await context.req.json(), `${origin}/api/files/patterns/`));
    })
    .get('/files/:name{(?:banners|guide)\\.json}', (context) => sendFile(here(context.req.param('name'))))
    .get('/files/patterns/:name{\\w+\\.svg}', (context) =>
      sendFile(here(PATTERNS + context.req.param('name'))),
    );
}

async function answer({ action, op, id }: GatewayRequest, pictures: string): Promise<GatewayReply> {
  if (action !== 'community' || op !== 'detail') return { code: 404, message: '暂不支持' };
  const library: { id: string }[] = JSON.parse(await readFile(here('library.json'), 'utf8'));
  const pattern = library.find((candidate) => candidate.id === id);
  return pattern
    ? { code: 0, data: { ...pattern, imgUrl: `${pictures}${id}.svg` } }
    : { code: 404, message: '图纸不存在' };
}
