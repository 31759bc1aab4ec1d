import type { Rgb } from '../colour/lab.ts';
import type { CellPatch } from '../image/types.ts';
import { bucketsOf, groupByColour } from './buckets.ts';
import type { CellRead } from './cell-codes.ts';
import { CELL, CELL_PIXELS, cellMedian, meanPatch } from './patch.ts';

/** Fewer cells could show the same by chance; more tell no better what they share. */
const ENOUGH = 6;
const SAMPLE = 40;
/** A bead may have the code that marks beside it were read as. */
const SAME_COLOUR = 20;
/** Empty cells have one colour, or the two of a checked ground; beads have many. */
const GROUNDS = 2;
/** A grid's lines may be left along the edge of a cell; in its corners nothing else is printed. */
const EDGE = 4;
const CORNER = 4;
/** What stands out less than this share of the strongest print is noise. */
const FAINT = 0.2;
/** A mark and the same turned by a quarter share nearly all they show; of a code's letters a good part lies elsewhere. */
const TURNED = 0.2;
/** What a dash shows lies no further above and below its middle on average; the smallest legible codes are higher. */
const DASH = 1;
/** A bead's ring outweighs the code in it. Marks lie as near to their middle as this, or are rings with nothing inside. */
const SMALL = 5.5;
const INSIDE = 0.6;
const NOTHING = 0.05;

/**
 * Empties the cells of codes that were read off what a chart draws into each empty cell: a peg, a dot, a dash or a
 * cross. Those are flat or look the same from all four sides, codes are wider than high.
 */
export function emptyMarked({ cells, medians, codes, logits }: CellRead, squeeze = 1): void {
  const groups = [...bucketsOf(codes, medians).values()].flatMap((bucket) =>
    groupByColour(bucket.cells, medians, SAME_COLOUR),
  );
  const marked = groups.flatMap(({ cells: alike }) => {
    const every = Math.ceil(alike.length / SAMPLE);
    const some = alike.filter((_, i) => i % every === 0);
    return alike.length >= ENOUGH && isMark(meanPatch(some.map((i) => cells[i])), squeeze) ? alike : [];
  });
  if (groupByColour(marked, medians, SAME_COLOUR).length > GROUNDS) return;
  for (const i of marked) {
    codes[i] = null;
    if (logits) logits.emptiness[i] = 1;
  }
}

/**
 * Whether what a cell shows is a dash, or looks the same once it is turned by a quarter around its own middle. What was
 * `squeeze` times as wide as high is turned as it was.
 */
function isMark(cell: CellPatch, squeeze: number): boolean {
  const ink = inkOf(cell);
  const sum = (weight: (i: number) => number) => ink.reduce((all, value, i) => all + value * weight(i), 0);
  const total = sum(() => 1);
  if (!total) return false;
  const [across, down] = [sum((i) => i % CELL) / total, sum((i) => Math.floor(i / CELL)) / total];
  if (sum((i) => Math.abs(Math.floor(i / CELL) - down)) <= DASH * total) return true;
  const pixel = (x: number, y: number) => (x < 0 || y < 0 || x >= CELL || y >= CELL ? 0 : ink[y * CELL + x]);
  const at = (x: number, y: number) => {
    const [left, top] = [Math.floor(x), Math.floor(y)];
    const row = (y: number) => pixel(left, y) * (left + 1 - x) + pixel(left + 1, y) * (x - left);
    return row(top) * (top + 1 - y) + row(top + 1) * (y - top);
  };
  let elsewhere = 0;
  for (const [i, value] of ink.entries()) {
    const [x, y] = [((i % CELL) - across) * squeeze, Math.floor(i / CELL) - down];
    elsewhere += Math.abs(value - at(across - y / squeeze, down + x)) / 2;
  }
  if (elsewhere > TURNED * total) return false;
  const fromMiddle = (i: number) => Math.hypot(((i % CELL) - across) * squeeze, Math.floor(i / CELL) - down);
  const typical = sum(fromMiddle) / total;
  const inside = sum((i) => Number(fromMiddle(i) < INSIDE * typical));
  return typical <= SMALL || inside <= NOTHING * total;
}

/** How much each pixel stands out from the colour of a cell's corners, a little softened. */
function inkOf(cell: CellPatch): Float32Array {
  const ground = cornerColour(cell);
  const apart = (x: number, y: number) =>
    ground.reduce((all, value, channel) => all + Math.abs(cell[3 * (y * CELL + x) + channel] - value), 0);
  const ink = new Float32Array(CELL_PIXELS);
  for (let y = EDGE; y < CELL - EDGE; y++) {
    for (let x = EDGE; x < CELL - EDGE; x++) {
      const around = apart(x - 1, y) + apart(x + 1, y) + apart(x, y - 1) + apart(x, y + 1);
      ink[y * CELL + x] = (2 * apart(x, y) + around) / 6;
    }
  }
  const faint = FAINT * Math.max(...ink);
  return ink.map((value) => (value < faint ? 0 : value));
}

function cornerColour(cell: CellPatch): Rgb {
  const places = Array.from({ length: CORNER }, (_, i) => [EDGE + i, CELL - 1 - EDGE - i]).flat();
  const pixels = places.flatMap((y) => places.map((x) => 3 * (y * CELL + x)));
  return cellMedian(Uint8Array.from(pixels.flatMap((at) => [cell[at], cell[at + 1], cell[at + 2]])));
}
