import type { Rgb } from '../../lane/colour/lab.ts';
import type { InkMask } from '../../lane/glyph/ink.ts';
import { downscaleRGB } from '../../lane/image/resample.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import type { ColourBlock } from '../../lane/legend/code-cell.ts';
import { median } from '../../lane/math/numeric.ts';
import type { Random } from '../charts/random.ts';
import type { Box } from '../charts/truth.ts';

/** Legends of small pictures are read at twice their size. */
const ENLARGED_BELOW = 1500;

/** The picture as legends are scanned in, and how much larger that is. */
export function scanImage(random: Random, picture: PixelImage): [PixelImage, number] {
  const edge = Math.max(picture.w, picture.h);
  return edge <= ENLARGED_BELOW && random.chance(0.6) ? [downscaleRGB(picture, 2 * edge), 2] : [picture, 1];
}

/** A box as the scanner finds it, up to two pixels off on each side, with the colour that most of it has. */
export function blockAt(
  random: Random,
  { rgb, w, h }: PixelImage,
  box: Box,
  scale: number,
): ColourBlock | null {
  const side = (place: number) => Math.round(place * scale) + random.whole(-2, 2);
  const found = {
    x0: side(box.x),
    x1: side(box.x + box.w) - 1,
    y0: side(box.y),
    y1: side(box.y + box.h) - 1,
  };
  if (found.x0 < 0 || found.y0 < 0 || found.x1 >= w || found.y1 >= h) return null;
  if (found.x1 - found.x0 < 9 || found.y1 - found.y0 < 9) return null;
  const channels: [number[], number[], number[]] = [[], [], []];
  for (let y = found.y0 + 2; y < found.y1 - 1; y++) {
    for (let x = found.x0 + 2; x < found.x1 - 1; x++) {
      for (const [i, values] of channels.entries()) values.push(rgb[(y * w + x) * 3 + i]);
    }
  }
  return { ...found, cc: channels.map((values) => Math.round(median(values))) as unknown as Rgb };
}

/** Whether every character has left ink of its own: a code with one missing would teach to guess. */
export function isWhole({ ink, w, h }: InkMask, glyphs: readonly number[]): boolean {
  const inkBetween = (from: number, to: number) => {
    let count = 0;
    for (let y = 0; y < h; y++) {
      for (let x = Math.max(0, Math.ceil(from)); x < Math.min(w, to); x++) count += ink[y * w + x];
    }
    return count;
  };
  const shares = glyphs.slice(1).map((end, i) => inkBetween(glyphs[i], end) / (end - glyphs[i]));
  return Math.min(...shares) > 0.35 * Math.max(...shares);
}
