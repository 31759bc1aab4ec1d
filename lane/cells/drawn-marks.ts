import type { CellPatch } from '../image/types.ts';
import { mean } from '../math/numeric.ts';
import { bucketsOf, groupByColour } from './buckets.ts';
import type { CellRead } from './cell-codes.ts';
import { CELL, cellMedian } from './patch.ts';

/** Fewer cells could show the same by chance; more tell no better what they share. */
const ENOUGH = 6;
const SAMPLE = 40;
/** A bead may have the code that marks beside it were read as. */
const SAME_COLOUR = 20;
/** Empty cells have one colour, or the two of a checked ground; beads have many. */
const GROUNDS = 2;
/** What stands out less than this share of the strongest print is noise. */
const FAINT = 0.2;
/**
 * A mark and the same turned by a quarter share nearly all they show; of a code's letters a good part lies elsewhere. They
 * are looked at without the grid's lines, and once more inside a bead's ring, which would outweigh the code in it.
 */
const WITHOUT_LINES = { edge: 4, most: 0.2 };
const INSIDE_RING = { edge: 8, most: 0.3 };

/**
 * Empties the cells of codes that were read off what a chart draws into each empty cell: a peg, a dot or a cross. Those
 * look the same from all four sides, codes are wider than high.
 */
export function emptyMarked({ cells, medians, codes, logits }: CellRead): void {
  const groups = [...bucketsOf(codes, medians).values()].flatMap((bucket) =>
    groupByColour(bucket.cells, medians, SAME_COLOUR),
  );
  const marked = groups.flatMap(({ cells: alike }) => {
    const every = Math.ceil(alike.length / SAMPLE);
    const some = alike.filter((_, i) => i % every === 0);
    return alike.length >= ENOUGH && isMark(meanOf(some.map((i) => cells[i]))) ? alike : [];
  });
  if (groupByColour(marked, medians, SAME_COLOUR).length > GROUNDS) return;
  for (const i of marked) {
    codes[i] = null;
    if (logits) logits.B[i] = 1;
  }
}

const meanOf = (cells: readonly CellPatch[]): CellPatch =>
  cells[0].map((_, i) => mean(cells.map((cell) => cell[i])));

const isMark = (cell: CellPatch): boolean =>
  [WITHOUT_LINES, INSIDE_RING].every(
    ({ edge, most }) => asymmetry(inkWithin(cell, edge), CELL - 2 * edge) <= most,
  );

/** Which share of the ink in a square lies elsewhere once it is turned by a quarter around its own middle. */
function asymmetry(ink: Float32Array, size: number): number {
  const sum = (weight: (i: number) => number) => ink.reduce((all, value, i) => all + value * weight(i), 0);
  const total = sum(() => 1);
  if (!total) return 1;
  const [across, down] = [sum((i) => i % size) / total, sum((i) => Math.floor(i / size)) / total];
  const at = (x: number, y: number) => (x < 0 || y < 0 || x >= size || y >= size ? 0 : ink[y * size + x]);
  const elsewhere = ink.map((value, i) => {
    const [x, y] = [(i % size) - across, Math.floor(i / size) - down];
    return Math.abs(value - at(Math.round(across - y), Math.round(down + x)));
  });
  return elsewhere.reduce((all, value) => all + value, 0) / (2 * total);
}

/** How much each pixel that lies so far inside a cell stands out from the colour there, a little softened. */
function inkWithin(cell: CellPatch, edge: number): Float32Array {
  const size = CELL - 2 * edge;
  const inner = new Uint8Array(3 * size * size);
  for (let y = 0; y < size; y++) {
    const start = 3 * ((y + edge) * CELL + edge);
    inner.set(cell.subarray(start, start + 3 * size), 3 * y * size);
  }
  const colour = cellMedian(inner);
  const apart = (x: number, y: number) =>
    colour.reduce((all, value, channel) => all + Math.abs(cell[3 * (y * CELL + x) + channel] - value), 0);
  const ink = Float32Array.from({ length: size * size }, (_, i) => {
    const [x, y] = [edge + (i % size), edge + Math.floor(i / size)];
    return (2 * apart(x, y) + apart(x - 1, y) + apart(x + 1, y) + apart(x, y - 1) + apart(x, y + 1)) / 6;
  });
  const faint = FAINT * Math.max(...ink);
  return ink.map((value) => (value < faint ? 0 : value));
}
