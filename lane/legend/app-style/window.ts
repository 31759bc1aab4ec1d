import { type InkMask, inkByLevel } from '../../glyph/ink.ts';
import { partLevels } from '../../glyph/minority-ink.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';

/** The part of a box that lies in the picture. */
export const within = ({ w, h }: PixelImage, { x0, x1, y0, y1 }: PixelBox): PixelBox => ({
  x0: Math.max(0, x0),
  x1: Math.min(w - 1, x1),
  y0: Math.max(0, y0),
  y1: Math.min(h - 1, y1),
});

/** The mean of the channels of each pixel of a box. */
export function levelsIn({ rgb, w: imageW }: PixelImage, box: PixelBox): Float64Array {
  const { w, h } = boxSize(box);
  const levels = new Float64Array(w * h);
  for (let y = 0, i = 0; y < h; y++) {
    for (let x = 0, at = ((box.y0 + y) * imageW + box.x0) * 3; x < w; x++, i++, at += 3) {
      levels[i] = (rgb[at] + rgb[at + 1] + rgb[at + 2]) / 3;
    }
  }
  return levels;
}

/** Print in a box, light or dark; levels right at the threshold are blurred edges and belong to the ground. */
export function clearPrint(image: PixelImage, box: PixelBox): InkMask {
  const levels = levelsIn(image, box);
  const { threshold, isLight } = partLevels(levels);
  const ink = inkByLevel(levels, (level) => Number(isLight ? level > threshold + 2 : level < threshold - 2));
  return { ink, ...boxSize(box) };
}
