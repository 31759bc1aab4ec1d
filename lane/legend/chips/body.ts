import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD, type NearestTwo, nearestTwo } from '../../colour/mard.ts';
import type { PixelBox } from '../../glyph/ink.ts';
import type { PixelImage } from '../../image/types.ts';

/** Chips are filled with their bead's exact colour, which copies of a picture change by no more than this. */
export const SAME_BEAD = 14;
const INSET = 0.15;

/** The colour of a chip, whatever is printed on it: the middle value of each channel, its rim left out. */
export function bodyColour({ rgb, w }: PixelImage, { x0, x1, y0, y1 }: PixelBox): Rgb {
  const left = Math.round(x0 + INSET * (x1 - x0));
  const right = Math.round(x1 - INSET * (x1 - x0));
  const top = Math.round(y0 + INSET * (y1 - y0));
  const bottom = Math.round(y1 - INSET * (y1 - y0));
  const half = ((right - left + 1) * (bottom - top + 1)) >> 1;
  const middle = (channel: number): number => {
    const counts = new Uint32Array(256);
    for (let y = top; y <= bottom; y++) {
      for (let x = left; x <= right; x++) counts[rgb[(y * w + x) * 3 + channel]]++;
    }
    let level = 0;
    for (let seen = counts[0]; seen <= half && level < 255; seen += counts[level]) level++;
    return level;
  };
  return [middle(0), middle(1), middle(2)];
}

/** The bead whose colour is nearest to a chip's. */
export const nearestBead = (body: Rgb): NearestTwo | null =>
  nearestTwo(MARD, (bead) => colourDistance(bead, body));
