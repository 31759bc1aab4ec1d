import type { CellPatch } from '../image/types.ts';
import { isBlank } from './crop.ts';
import { CELL } from './patch.ts';

/** Enough printed cells to judge all by. */
export const SAMPLE = 48;
/** Cells looked at for so many that hold print. */
const LOOKS = 400;
/** Steps, as shares of all columns and rows, that come back to no place and leave none out. */
const ACROSS = 0.7548776662466927;
const DOWN = 0.5698402909980532;

/** Some of the cells that hold print, spread evenly over all columns and rows. */
export function samplePrinted(
  cols: number,
  rows: number,
  cut: (index: number) => CellPatch,
  most = SAMPLE,
): CellPatch[] {
  const printed: CellPatch[] = [];
  for (let look = 0; look < LOOKS && printed.length < most; look++) {
    const row = Math.floor(((look * DOWN) % 1) * rows);
    const cell = cut(row * cols + Math.floor(((look * ACROSS) % 1) * cols));
    if (!isBlank(cell) && !isCheckered(cell)) printed.push(cell);
  }
  return printed;
}

/** Squares of one colour differ by less where a picture was saved with loss, white and grey ones by more. */
const NOISE = 16;
const HALF = CELL / 2;

/** Editors show that a cell is empty by four squares, crosswise white and grey. */
function isCheckered(cell: CellPatch): boolean {
  const [topLeft, topRight, left, right] = [0, HALF, CELL * HALF, CELL * HALF + HALF].map((corner) =>
    // Lines may run along a square's edges.
    [3, 8, 12].flatMap((y) => [3, 8, 12].map((x) => cell[3 * (corner + y * CELL + x) + 1])),
  );
  const spread = (levels: readonly number[]) => Math.max(...levels) - Math.min(...levels);
  return (
    spread([...topLeft, ...right]) < NOISE &&
    spread([...topRight, ...left]) < NOISE &&
    Math.abs(topLeft[0] - topRight[0]) > NOISE
  );
}
