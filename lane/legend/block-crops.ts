import type { Rgb } from '../colour/lab.ts';
import { centred } from '../glyph/glyph-cell.ts';
import type { PixelBox } from '../glyph/ink.ts';
import type { CellPatch, PixelImage } from '../image/types.ts';

const SIZE = 64;
/** A block is read five times, each time a little shifted, and the readings vote. */
export const SHIFTS = [
  [0, 0],
  [-2, 0],
  [2, 0],
  [0, -2],
  [0, 2],
] as const;

/** The whole block on a field of its own colour, in proportion, once per shift; none where too little is left. */
export const blockCrops = (image: PixelImage, box: PixelBox, colour: Rgb): CellPatch[] =>
  SHIFTS.flatMap(([dx, dy]) => {
    const x0 = Math.max(0, box.x0 + dx);
    const y0 = Math.max(0, box.y0 + dy);
    const x1 = Math.min(image.w - 1, box.x1 + dx);
    const y1 = Math.min(image.h - 1, box.y1 + dy);
    return x1 - x0 < 8 || y1 - y0 < 6 ? [] : [letterbox(image, { x0, y0, x1, y1 }, colour)];
  });

/** A part of a picture in proportion, in the middle of a field of one colour. */
export function letterbox({ rgb, w, h }: PixelImage, { x0, y0, x1, y1 }: PixelBox, colour: Rgb): CellPatch {
  const crop = new Uint8Array(SIZE * SIZE * 3);
  for (let i = 0; i < crop.length; i += 3) crop.set(colour, i);
  const scale = SIZE / Math.max(x1 - x0, y1 - y0);
  const { width, height, left, top } = centred(x1 - x0, y1 - y0, scale, SIZE);
  for (let y = 0; y < height; y++) {
    const row = Math.min(h - 1, Math.round(y0 + (y + 0.5) / scale));
    for (let x = 0; x < width; x++) {
      const column = Math.min(w - 1, Math.round(x0 + (x + 0.5) / scale));
      const from = (row * w + column) * 3;
      crop.set(rgb.subarray(from, from + 3), ((top + y) * SIZE + left + x) * 3);
    }
  }
  return crop;
}
