import type { CellPatch } from '../image/types.ts';
import { median } from '../math/numeric.ts';
import { CELL, cellMedian, markIn } from './patch.ts';

/** Pegs, dots and crosses differ from their ground by more. */
const MARKED = 45;
/** From one cell to the next they hardly move; different numbers differ by as much as there is print. */
const UNLIKE = 0.6;
const MOST = 0.8;
/** Fewer cells could show the same by chance. */
const ENOUGH = 6;
/** No mark reaches the pixels at a cell's edge, as a checked ground does. */
const EDGE = 3;

/**
 * Where apps draw a peg, a dot or a cross into each empty cell, tells a cell with such a mark from others. Null when most of
 * the given cells, neighbour by neighbour, show none, or different ones, as a ruler's do.
 */
export function findSharedMark(cells: readonly CellPatch[]): ((cell: CellPatch) => boolean) | null {
  const most = MOST * (cells.length - 1);
  const marks = cells.map(markIn);
  if (cells.length < ENOUGH || marks.filter((mark) => mark >= MARKED).length < most) return null;
  const least = UNLIKE * median(marks);
  const areAlike = (one: CellPatch, two: CellPatch): boolean =>
    2 * markIn(one.map((value, i) => 128 + (value - two[i]) / 2)) < least;
  const hasMark = (cell: CellPatch): boolean => markIn(cell) >= least && hasPlainEdge(cell);
  const alike = cells.filter((cell, i) => i > 0 && areAlike(cell, cells[i - 1]));
  return alike.length >= most && alike.filter(hasMark).length >= MOST * most ? hasMark : null;
}

function hasPlainEdge(cell: CellPatch): boolean {
  const colour = cellMedian(cell);
  for (let i = 0; i < cell.length; i++) {
    const [x, y] = [Math.floor(i / 3) % CELL, Math.floor(i / 3 / CELL)];
    const isEdge = Math.min(x, y, CELL - 1 - x, CELL - 1 - y) < EDGE;
    if (isEdge && Math.abs(cell[i] - colour[i % 3]) > MARKED / 3) return false;
  }
  return true;
}
