/*
 * Builds the web app that phones talk to: a POST gateway that finds an operation by its action and
 * op, and GET routes for grids, pictures and two JSON files. A gateway request is parsed, run with
 * its caller's address and base URL, and answered with code 0 and data, with a reply gzipped
 * beforehand, or with the code of whatever was thrown. Stored grids and ready replies are both
 * gzipped JSON, so they leave through the same sender.
 */
import { gunzipSync } from 'node:zlib';
import { getConnInfo } from '@hono/node-server/conninfo';
import type { Client } from '@libsql/client';
import { type Context, Hono } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { cors } from 'hono/cors';
import { sendFile } from '../send-file.ts';
import { accountOperations } from './accounts.ts';
import { type Caller, type Operation, Packed, Refusal } from './gateway.ts';
import { libraryOperations } from './library.ts';
import { pictureOf } from './patterns.ts';

/** A pattern of 500 × 500 beads with its picture. */
const MOST_BYTES = 6_000_000;
const KEPT_A_DAY = { 'Cache-Control': 'public, max-age=86400', 'X-Content-Type-Options': 'nosniff' };

/** The app's cloud: the gateway, the library's pictures, and the files that the makers publish without a new build. */
export function createCloud(database: Client) {
  const operations = new Map<string, Operation>();
  // Keys join action and op with a blank: the library's `list` is found as "community list", so
  // equal op names under two actions don't collide.
  const offer = (action: string, offered: Record<string, Operation>) => {
    for (const [op, run] of Object.entries(offered)) operations.set(`${action} ${op}`, run);
  };
  offer('auth', accountOperations(database));
  offer('community', libraryOperations(database));

  // Columns and states become part of the SQL text, so they must be literals of this file; the id
  // comes from the request and is bound.
  const find = async (columns: string, states: string, id: string) =>
    (
      await database.execute({
        sql: `select ${columns} from patterns where id = ? and status in (${states})`,
        args: [id],
      })
    ).rows[0];

  return (
    new Hono()
      .use(cors())
      .post(
        '/gateway',
        bodyLimit({
          maxSize: MOST_BYTES,
          onError: (context) => context.json({ code: 413, message: '图纸太大，无法上传' }),
        }),
        async (context) => {
          try {
            // Object() turns a body of null into {}, so the lookup below misses and answers 404
            // instead of throwing a TypeError.
            const request = Object(JSON.parse(await context.req.text()));
            const run = operations.get(`${request.action} ${request.op}`);
            if (!run) return context.json({ code: 404, message: '暂不支持' });
            // The await keeps a rejected operation inside this try; without it the refusal would
            // never reach refusalOf.
            const data = await run(request, callerOf(context));
            return data instanceof Packed ? sendPacked(context, data) : context.json({ code: 0, data });
          } catch (error) {
            // The HTTP status stays 200 here, so the app has to look at `code` to see that it was
            // refused.
            return context.json(refusalOf(error));
          }
        },
      )
      .get('/patterns/:id/grid', async (context) => {
        const row = await find('grid', `'approved'`, context.req.param('id'));
        return row
          ? sendPacked(context, new Packed(new Uint8Array(row.grid as ArrayBuffer)))
          : context.notFound();
      })
      // Only its author knows the id of a pattern that was never published.
      .get('/patterns/:id/picture', async (context) => {
        // A pattern that was taken down is left out, which is why myUploads gives no picture
        // address for it.
        const row = await find('grid, preview', `'approved', 'pending', 'rejected'`, context.req.param('id'));
        if (!row) return context.notFound();
        const { type, content } = pictureOf(row);
        return context.body(content, 200, { 'Content-Type': type, ...KEPT_A_DAY });
      })
      .get('/files/:name{(?:banners|guide)\\.json}', (context) =>
        sendFile(new URL(context.req.param('name'), import.meta.url)),
      )
  );
}

function callerOf(context: Context): Caller {
  // CLOUD_ADDRESS stands for a proxy in front, which alone knows both.
  const { CLOUD_ADDRESS } = process.env;
  // A proxy appends the address it heard from, so the last entry is the one that the nearest proxy
  // wrote: "a, b" gives "b". Without CLOUD_ADDRESS the header is ignored, since any client can
  // send one.
  const forwarded = CLOUD_ADDRESS && context.req.header('X-Forwarded-For')?.split(',').pop()?.trim();
  // Resolving '.' drops what follows the last slash: a request to /gateway gives /. CLOUD_ADDRESS
  // therefore needs its slash at the end, or its last folder is lost.
  return {
    address: forwarded || getConnInfo(context).remote.address || '',
    cloud: new URL('.', CLOUD_ADDRESS ?? context.req.url).href,
  };
}

function sendPacked(context: Context, { bytes }: Packed): Response {
  const isUnderstood = context.req.header('Accept-Encoding')?.includes('gzip');
  return context.body(isUnderstood ? bytes : gunzipSync(bytes), 200, {
    'Content-Type': 'application/json',
    ...(isUnderstood ? { 'Content-Encoding': 'gzip' } : {}),
    Vary: 'Accept-Encoding',
  });
}

function refusalOf(error: unknown) {
  // JSON.parse throws a SyntaxError for a body that isn't JSON, which counts as the sender's
  // mistake.
  if (error instanceof Refusal) return { code: error.code, message: error.message };
  if (error instanceof SyntaxError) return { code: 400, message: '请求不完整' };
  console.error('[cloud]', error);
  return { code: 500, message: '云端开小差了，请稍后重试' };
}
