import type { CellPatch } from '../image/types.ts';
import { median } from '../math/numeric.ts';
import { CELL, cellMedian, markIn } from './patch.ts';

/** Pegs, dots and crosses differ from their ground by more. */
const MARKED = 45;
/** From one cell to the next they hardly move; different numbers differ by as much as there is print. */
const UNLIKE = 0.6;
const MOST = 0.8;
const FEW = 8;
/** Fewer cells could show the same by chance. */
const ENOUGH = 6;
/** No mark reaches the pixels at a cell's edge, as a checked ground does. */
const EDGE = 3;

/**
 * Where apps draw a peg, a dot or a cross into each empty cell, tells a cell with such a mark from others. Null when most of
 * the given cells, neighbour by neighbour, show none, or different ones, as a ruler's do.
 */
export function findSharedMark(cells: readonly CellPatch[]): ((cell: CellPatch) => boolean) | null {
  if (cells.length < ENOUGH) return null;
  const pairs = cells.slice(1).map((cell, i) => [cells[i], cell] as const);
  // Mostly a few tell that there is none.
  const few = pairs.filter((_, i) => i % FEW === 0);
  const least = UNLIKE * median(few.map(([cell]) => markIn(cell)));
  if (least < UNLIKE * MARKED) return null;
  const areAlike = ([one, two]: (typeof pairs)[number]): boolean =>
    2 * markIn(one.map((value, i) => 128 + (value - two[i]) / 2)) < least;
  if (few.filter(areAlike).length < few.length / 2) return null;
  // A frame around the chart may run along some of the others.
  const hasMark = (cell: CellPatch): boolean => markIn(cell) >= least;
  const alike = pairs.filter((pair) => areAlike(pair) && hasMark(pair[1]) && hasPlainEdge(pair[1]));
  return alike.length >= MOST * pairs.length ? hasMark : null;
}

const isEdge = (place: number): boolean => place < EDGE || place >= CELL - EDGE;

function hasPlainEdge(cell: CellPatch): boolean {
  const colour = cellMedian(cell);
  for (let y = 0, i = 0; y < CELL; y++) {
    for (let x = 0; x < CELL; x++, i += 3) {
      if (!isEdge(x) && !isEdge(y)) continue;
      for (let c = 0; c < 3; c++) if (Math.abs(cell[i + c] - colour[c]) > MARKED / 3) return false;
    }
  }
  return true;
}
