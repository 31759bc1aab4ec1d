import { inkBoxes } from '../../glyph/ink.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import { centreY, groupRows, type Row } from '../scan/state.ts';
import { type AppBlock, type AppPage, rowTolerance, smallestSide } from './page.ts';

const WIDEST = 320;
/** Of blocks as pale as tinted paper only those count that are clearly wider than high, and these may be wider. */
const WIDEST_TINTED = 480;
const HIGHEST = 260;
/** A larger field is the page's ground. */
const MOST_PIXELS = 200_000;

/** Judges a pixel by its brightest and darkest channel and the sum of all three. */
type IsField = (brightest: number, darkest: number, sum: number) => boolean;

const isColoured: IsField = (brightest, darkest) =>
  brightest - darkest > 0.14 * Math.max(1, brightest) || brightest < 120;
export const isTinted: IsField = (brightest, darkest, sum) =>
  isColoured(brightest, darkest, sum) || (brightest - darkest >= 20 && sum < 744);

interface Field extends PixelBox {
  /** The share of its box that it fills. */
  solid: number;
}

/** What hangs together of the key's pixels that `isField`, in the order in which a reader meets it. */
export function findFields({ rgb, w, h, top }: AppPage, isField: IsField, mostPixels = MOST_PIXELS): Field[] {
  const mask = new Uint8Array(w * (h - top));
  for (let i = 0, at = top * w * 3; i < mask.length; i++, at += 3) {
    const red = rgb[at];
    const green = rgb[at + 1];
    const blue = rgb[at + 2];
    mask[i] = Number(isField(Math.max(red, green, blue), Math.min(red, green, blue), red + green + blue));
  }
  return inkBoxes(mask, w, h - top, true).flatMap(({ count, x0, x1, y0, y1 }) => {
    if (count > mostPixels) return [];
    const solid = count / ((x1 - x0 + 1) * (y1 - y0 + 1));
    return [{ x0, x1, y0: y0 + top, y1: y1 + top, solid }];
  });
}

/** Solid blocks that are no beads of the grid; with `tinted`, also those of the palest colours. */
export function findBlocks(page: AppPage, tinted: boolean): AppBlock[] {
  const { gridBottom, loc } = page;
  const least = smallestSide(page);
  return findFields(page, tinted ? isTinted : isColoured).flatMap(({ solid, ...box }) => {
    const { w, h } = boxSize(box);
    const isTooWide = w > WIDEST && !(tinted && w <= WIDEST_TINTED && w >= 1.8 * h);
    const isStroke = Math.abs(w - h) > 0.85 * Math.max(w, h);
    const isBead =
      centreY(box) < gridBottom - Math.round(0.5 * loc.pitchY) &&
      w <= 1.6 * loc.pitchX &&
      h <= 1.6 * loc.pitchY;
    const isBlock = w >= least && h >= least && h <= HIGHEST && solid >= 0.35;
    return isBlock && !isTooWide && !isStroke && !isBead ? [box] : [];
  });
}

/** Blocks side by side, from the top down. */
export const rowsOf = (blocks: readonly AppBlock[]): Row<AppBlock>[] =>
  groupRows(
    [...blocks].sort((a, b) => centreY(a) - centreY(b) || a.x0 - b.x0),
    rowTolerance,
  );
