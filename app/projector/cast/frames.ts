import * as v from 'valibot';
import { fetchWithTimeout } from '../../shell/http.ts';
import { loadPicture } from '../../shell/picture.ts';

export const POLL_MS = 800;
/** A phone that has left the network refuses nothing, it just never answers. */
const ANSWER_MS = 3000;

const stateSchema = v.object({ frame: v.nullish(v.string()) });

/** The address of the picture that a phone casts now, if there is one. Rejects when the phone doesn't answer. */
export async function askForFrame(address: string): Promise<string | null | undefined> {
  const reply = await fetchWithTimeout(address, ANSWER_MS, { cache: 'no-store' });
  return v.parse(stateSchema, await reply.json()).frame;
}

/** Draws the picture pixel by pixel; the page scales the canvas. False when the address holds none. */
export async function showFrame(canvas: HTMLCanvasElement, frame: string): Promise<boolean> {
  const picture = await loadPicture(frame);
  const context = canvas.getContext('2d');
  if (!picture || !context) return false;
  canvas.width = picture.naturalWidth;
  canvas.height = picture.naturalHeight;
  context.imageSmoothingEnabled = false;
  context.drawImage(picture, 0, 0);
  return true;
}
