import type { CellPatch } from '../image/types.ts';
import { isBlank } from './crop.ts';

/** Enough printed cells to judge all by. */
export const SAMPLE = 48;
/** Cells looked at for so many that hold print. */
const LOOKS = 400;
/** Steps, as shares of all columns and rows, that come back to no place and leave none out. */
const ACROSS = 0.7548776662466927;
const DOWN = 0.5698402909980532;

/** Some of the cells that hold print, spread evenly over all columns and rows. */
export function samplePrinted(cols: number, rows: number, cut: (index: number) => CellPatch): CellPatch[] {
  const printed: CellPatch[] = [];
  for (let look = 0; look < LOOKS && printed.length < SAMPLE; look++) {
    const row = Math.floor(((look * DOWN) % 1) * rows);
    const cell = cut(row * cols + Math.floor(((look * ACROSS) % 1) * cols));
    if (!isBlank(cell)) printed.push(cell);
  }
  return printed;
}
