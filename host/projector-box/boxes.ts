import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { Hono } from 'hono';
import { ProjectorBox } from './box.ts';

/** PROJECTOR_BOX=192.168.1.5:5324 puts a box where real phones reach it; its second port is the next one. */
const [HOST, PORT] = (process.env.PROJECTOR_BOX ?? '127.0.0.1:0').split(':');

type FetchCallback = Parameters<typeof createAdaptorServer>[0]['fetch'];

/** A port that is taken, perhaps by a server just restarted, gives way to any free one. */
async function listen(port: number, fetch: FetchCallback): Promise<string> {
  const server = createAdaptorServer({ fetch });
  server.listen(port, HOST).unref();
  try {
    await once(server, 'listening');
  } catch (error) {
    if (!port) throw error;
    return listen(0, fetch);
  }
  return `http://${HOST}:${(server.address() as AddressInfo).port}`;
}

async function openBox(port: number): Promise<ProjectorBox> {
  let box: ProjectorBox;
  const notify = await listen(port, (request, env) => box.notifyPort.fetch(request, env));
  const frame = await listen(port && port + 1, (request, env) => box.framePort.fetch(request, env));
  box = new ProjectorBox(notify, frame);
  return box;
}

/** The projector boxes: each name is a box of its own, switched on when it is first asked for. */
export function createProjectorBoxes() {
  const boxes = new Map<string, Promise<ProjectorBox>>();
  const boxOf = (name: string): Promise<ProjectorBox> => {
    const box = boxes.get(name) ?? openBox(boxes.size ? 0 : Number(PORT));
    boxes.set(name, box);
    return box;
  };

  return new Hono()
    .get('/:box', async (context) => context.json((await boxOf(context.req.param('box'))).state()))
    .get('/:box/requests', async (context) => context.json((await boxOf(context.req.param('box'))).requests))
    .get('/:box/frame', async (context) => {
      const { frame } = await boxOf(context.req.param('box'));
      return new Response(frame && new Uint8Array(frame), {
        status: frame ? 200 : 404,
        headers: { 'Content-Type': 'image/jpeg', 'Cache-Control': 'no-store' },
      });
    })
    .post('/:box/press/:key', async (context) => {
      const { box, key } = context.req.param();
      (await boxOf(box)).press(key);
      return context.json({ ok: true });
    })
    .patch('/:box/settings', async (context) => {
      const { settings } = await boxOf(context.req.param('box'));
      return context.json(Object.assign(settings, await context.req.json()));
    });
}
