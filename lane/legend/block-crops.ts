import type { Rgb } from '../colour/lab.ts';
import { centred } from '../glyph/glyph-cell.ts';
import type { PixelBox } from '../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../image/types.ts';

const SIZE = 64;
/** A block is read five times, each time a little shifted, and the readings vote. */
const SHIFTS = [
  [0, 0],
  [-2, 0],
  [2, 0],
  [0, -2],
  [0, 2],
] as const;

/** A block's box moved by each shift, as far as the picture reaches. */
export const shiftedBoxes = ({ w, h }: Pick<PixelImage, 'w' | 'h'>, box: PixelBox): PixelBox[] =>
  SHIFTS.map(([dx, dy]) => ({
    x0: Math.max(0, box.x0 + dx),
    y0: Math.max(0, box.y0 + dy),
    x1: Math.min(w - 1, box.x1 + dx),
    y1: Math.min(h - 1, box.y1 + dy),
  }));

/** The whole block on a field of its own colour, in proportion, once per shift; none where too little is left. */
export const blockCrops = (image: PixelImage, box: PixelBox, colour: Rgb): CellPatch[] =>
  shiftedBoxes(image, box).flatMap((shifted) =>
    shifted.x1 - shifted.x0 < 8 || shifted.y1 - shifted.y0 < 6 ? [] : [letterbox(image, shifted, colour)],
  );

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
