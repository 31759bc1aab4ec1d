import { readFile } from 'node:fs/promises';

const TYPES: Record<string, string> = {
  json: 'application/json',
  svg: 'image/svg+xml',
  jpg: 'image/jpeg',
};

export async function sendFile(path: string | URL): Promise<Response> {
  const ending = String(path).split('.').pop() ?? '';
  const content = await readFile(path).catch(() => null);
  return new Response(content, {
    status: content ? 200 : 404,
    headers: { 'Content-Type': TYPES[ending] ?? `image/${ending}` },
  });
}
