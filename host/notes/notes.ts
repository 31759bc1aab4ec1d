/*
 * Answers requests to hosts under .example from the notes and pictures beside this code, and
 * fetches other web addresses for real. A page carries its note as JSON in a script, and the
 * picture addresses in it lead back to fetchFromPhone, which serves the matching JPEG.
 */
import { sendFile } from '../send-file.ts';

/** A small social app: notes with pictures of charts, whose links people share. */
const NOTES: Record<string, { title: string; pictures: string[] }> = {
  '9dKxQ2': { title: '新手也能拼的小蘑菇', pictures: ['mushroom', 'duck', 'avocado', 'cactus', 'whale'] },
  panda: { title: '竹林小胖 & 朋友们', pictures: ['panda', 'duck'] },
};

export const SHARED_TEXT =
  '新手也能拼的小蘑菇～ https://share.example/a/9dKxQ2 复制本条信息，打开【小红书】App查看精彩内容！';

/**
 * Zeros fill the name up to 24 characters, so "duck" gets 20 of them. fetchFromPhone strips them
 * again with a pattern that knows lowercase letters only, so picture names must keep to those.
 */
const fileId = (picture: string): string => `notes/1040g${picture.padEnd(24, '0')}`;

/** Pages and pictures of the local social app; whatever else a phone asks for comes from the net. */
export async function fetchFromPhone(address: string): Promise<Response> {
  const { protocol, hostname, pathname } = new URL(address);
  if (!/^https?:$/.test(protocol)) throw new Error(`not a web address: ${address}`);
  if (!hostname.endsWith('.example')) return fetch(address, { signal: AbortSignal.timeout(15_000) });
  const picture = /\/1040g([a-z]+)0*$/.exec(pathname)?.[1];
  if (picture) return sendFile(new URL(`./pictures/${picture}.jpg`, import.meta.url));
  // The last part of the path is the note's id: /a/9dKxQ2 finds the first note.
  const note = NOTES[pathname.split('/').pop() ?? ''];
  return new Response(note ? pageOf(note) : '', { status: note ? 200 : 404 });
}

function pageOf({ title, pictures }: (typeof NOTES)[string]): string {
  const imageList = pictures.map((picture) => ({
    fileId: fileId(picture),
    urlDefault: `http://thumbs.notes.example/${fileId(picture)}`,
  }));
  const comments = [{ user: '豆友', pictures: [{ url: `http://thumbs.notes.example/${fileId('panda')}` }] }];
  const state = JSON.stringify({ note: { title, imageList }, comments }).replaceAll('/', '\\u002F');
  return `<!doctype html><title>${title.replace('&', '&amp;')} - 小红书</title><script>window.state=${state}</script>`;
}
