import type { InkMask } from '../glyph/ink.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';
import type { PixelImage } from '../image/types.ts';

/** A box's pixels whose channels add up to less than `level`; there is none beyond the picture's edge. */
export function darkInk(image: PixelImage, box: PixelBox, level: number): InkMask {
  const { rgb } = image;
  const { w, h } = boxSize(box);
  const ink = new Uint8Array(w * h);
  for (let y = Math.max(0, -box.y0); y < h && box.y0 + y < image.h; y++) {
    for (let x = Math.max(0, -box.x0); x < w && box.x0 + x < image.w; x++) {
      const at = ((box.y0 + y) * image.w + box.x0 + x) * 3;
      ink[y * w + x] = Number(rgb[at] + rgb[at + 1] + rgb[at + 2] < level);
    }
  }
  return { ink, w, h };
}
