import type { PixelImage } from './types.ts';

/** Where a part of a picture begins, and how large it is. */
interface Part {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** A picture of its own of a part that lies wholly in another one. */
export function cropped({ rgb, w: width }: Pick<PixelImage, 'rgb' | 'w'>, { x, y, w, h }: Part): PixelImage {
  const part = new Uint8Array(w * h * 3);
  for (let row = 0; row < h; row++) {
    const from = ((y + row) * width + x) * 3;
    part.set(rgb.subarray(from, from + w * 3), row * w * 3);
  }
  return { rgb: part, w, h };
}
