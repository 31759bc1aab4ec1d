import { encodeAside } from '../shell/picture.ts';

/** The canvas as the box takes pictures: base-64 text of a JPEG. Rejects when the canvas has no picture. */
export async function jpegText(canvas: HTMLCanvasElement, quality: number): Promise<string> {
  return (await encodeAside(canvas, 'image/jpeg', quality)).split(',')[1];
}
