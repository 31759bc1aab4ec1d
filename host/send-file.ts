/*
 * Answers with a file's content, or with an empty 404 when it can't be read for whatever reason.
 */
import { readFile } from 'node:fs/promises';

const TYPES: Record<string, string> = {
  json: 'application/json',
  svg: 'image/svg+xml',
  jpg: 'image/jpeg',
  js: 'text/javascript',
  mjs: 'text/javascript',
  txt: 'text/plain; charset=utf-8',
  wasm: 'application/wasm',
  onnx: 'application/octet-stream',
};

export async function sendFile(path: string | URL): Promise<Response> {
  const ending = String(path).split('.').pop() ?? '';
  const content = await readFile(path).catch(() => null);
  // An empty file still gives 200, since a Buffer without bytes is truthy.
  return new Response(content, {
    status: content ? 200 : 404,
    headers: { 'Content-Type': TYPES[ending] ?? `image/${ending}` },
  });
}
