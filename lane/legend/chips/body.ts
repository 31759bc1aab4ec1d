import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD, type NearestTwo, nearestTwo } from '../../colour/mard.ts';
import { medianColour, pixelsIn } from '../../image/box-pixels.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';

/** Chips are filled with their bead's exact colour, which copies of a picture change by no more than this. */
export const SAME_BEAD = 14;
const INSET = 0.15;

/** The colour of a chip, whatever is printed on it: the middle value of each channel, its rim left out. */
export function bodyColour(image: PixelImage, { x0, x1, y0, y1 }: PixelBox): Rgb {
  const inner = {
    x0: Math.round(x0 + INSET * (x1 - x0)),
    x1: Math.round(x1 - INSET * (x1 - x0)),
    y0: Math.round(y0 + INSET * (y1 - y0)),
    y1: Math.round(y1 - INSET * (y1 - y0)),
  };
  return medianColour(image, pixelsIn(image, inner));
}

/** The bead whose colour is nearest to a chip's. */
export const nearestBead = (body: Rgb): NearestTwo | null =>
  nearestTwo(MARD, (bead) => colourDistance(bead, body));
