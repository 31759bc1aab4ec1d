import type { PixelImage } from './types.ts';

/** Even a dark chart shows a little paper or pale print, by daylight brighter than this. */
const DIM = 200;
/** As bright as paper by daylight. */
const PAPER = 235;
/** The share of a picture that a little paper takes up. */
const LITTLE = 0.01;
/** Every how many pixels are looked at. */
const STEP = 97;

/** A picture taken in dim light as if it was day: no model knows charts so dark. Any other comes back itself. */
export function brightened<Picture extends PixelImage>(picture: Picture): Picture {
  const lightest = lightestOf(picture.rgb);
  if (lightest >= DIM || !lightest) return picture;
  const brighter = Uint8Array.from({ length: 256 }, (_, value) => Math.min(255, (value * PAPER) / lightest));
  return { ...picture, rgb: picture.rgb.map((value) => brighter[value]) };
}

function lightestOf(rgb: Uint8Array): number {
  const lights: number[] = [];
  for (let i = 0; i < rgb.length; i += 3 * STEP) lights.push(Math.max(rgb[i], rgb[i + 1], rgb[i + 2]));
  return lights.sort((one, other) => other - one)[Math.floor(LITTLE * lights.length)];
}
