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
  const lights = new Uint8Array(Math.ceil(rgb.length / (3 * STEP)));
  for (let i = 0, at = 0; i < lights.length; i++, at += 3 * STEP)
    lights[i] = Math.max(rgb[at], rgb[at + 1], rgb[at + 2]);
  return lights.sort().at(-1 - Math.floor(LITTLE * lights.length)) ?? 0;
}
