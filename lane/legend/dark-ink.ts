import type { InkMask } from '../glyph/ink.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';

/** A box's pixels whose channels add up to less than `level`; there is none beyond the picture's edge. */
export function darkInk(rgb: Uint8Array, imageW: number, box: PixelBox, level: number): InkMask {
  const { w, h } = boxSize(box);
  const imageH = rgb.length / 3 / imageW;
  const ink = new Uint8Array(w * h);
  for (let y = Math.max(0, -box.y0); y < h && box.y0 + y < imageH; y++) {
    for (let x = Math.max(0, -box.x0); x < w && box.x0 + x < imageW; x++) {
      const at = ((box.y0 + y) * imageW + box.x0 + x) * 3;
      ink[y * w + x] = Number(rgb[at] + rgb[at + 1] + rgb[at + 2] < level);
    }
  }
  return { ink, w, h };
}
