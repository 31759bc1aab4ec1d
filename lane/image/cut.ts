import type { PixelImage } from './types.ts';

/** A picture of its own of a part that lies wholly in another one. */
export function cutOut(
  { rgb, w }: Pick<PixelImage, 'rgb' | 'w'>,
  x0: number,
  y0: number,
  width: number,
  height: number,
): PixelImage {
  const part = new Uint8Array(width * height * 3);
  for (let y = 0; y < height; y++) {
    const from = ((y0 + y) * w + x0) * 3;
    part.set(rgb.subarray(from, from + width * 3), y * width * 3);
  }
  return { rgb: part, w: width, h: height };
}
