import type { ModelSession } from '../core/sessions.ts';
import { type GridGeometry, isSquare } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { readingClearness } from './code-clearness.ts';

/** Shares of a cell to leave off on each side, the smaller one first: the other may cut long codes off. */
const MARGINS = [0.14, 0.21];
/** Cells are cut closer only where that makes so many codes clear, and so many more than before or half of the rest. */
const READABLE = 0.5;
const GAIN = 1.1;
/** With less, the codes of one colour may be unreadable among all others that are clear. */
const ALL_CLEAR = 0.97;

/** The cell model knows codes that fill their cells: has smaller ones read from the middle of theirs, if that is clearer. */
export async function focusOnCodes(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<GridGeometry> {
  // Cells that aren't square have a wrong pitch, whatever can be read in them.
  if (!isSquare(loc)) return loc;
  let best = loc;
  let clearest = await readingClearness(model, image, loc);
  for (const codeMargin of MARGINS) {
    if (clearest >= ALL_CLEAR) break;
    const closer = { ...loc, codeMargin };
    const clear = await readingClearness(model, image, closer);
    if (clear > Math.max(READABLE, Math.min(GAIN * clearest, (1 + clearest) / 2)))
      [best, clearest] = [closer, clear];
  }
  return best;
}
