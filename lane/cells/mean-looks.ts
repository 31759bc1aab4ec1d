import type { CellPatch } from '../image/types.ts';
import { groupBy } from '../math/group.ts';
import { CELL, CELL_PIXELS, meanPatch } from './patch.ts';

/** So far from where the chart's middle has it may a code lie at the ends, in pixels of its patch. */
const MOST = 5;
const STEP = 0.5;
/** The largest groups tell enough, and in small ones noise stands out as much as print. */
const GROUPS = 12;
const FEWEST_CELLS = 8;
/** By how much clearer their print must become for cells to be moved. */
const GAIN = 1.03;

type Cells = readonly number[];

/** The columns or the rows of a chart. */
interface Lines {
  count: number;
  lineOf(cell: number): number;
  /** From one pixel of a patch to the next one in this direction. */
  step: number;
}

/** What the cells of each group look like on average, with their codes laid on each other. */
export function meanLooks(
  groups: readonly Cells[],
  prints: readonly CellPatch[],
  columns: number,
): CellPatch[] {
  const across = { count: columns, lineOf: (cell: number) => cell % columns, step: 1 };
  const down = {
    count: Math.ceil(prints.length / columns),
    lineOf: (cell: number) => Math.floor(cell / columns),
    step: CELL,
  };
  const large = groups.filter(({ length }) => length >= FEWEST_CELLS).sort((a, b) => b.length - a.length);
  const [driftX, driftY] = [across, down].map((lines) => driftAlong(lines, large.slice(0, GROUPS), prints));
  const laid = (cell: number): CellPatch =>
    moved(prints[cell], shiftOf(cell, across, driftX), shiftOf(cell, down, driftY));
  return groups.map((cells) => meanPatch(cells.map(laid)));
}

/** Where a cell's code lies beside that of the chart's middle, when the last line's is `drift` pixels off. */
const shiftOf = (cell: number, { count, lineOf }: Lines, drift: number): number =>
  Math.round(drift * ((2 * lineOf(cell) + 1) / count - 1));

/**
 * How far codes move within their cells from the chart's middle to its last line: a pitch that is off by a hundredth blurs
 * what many cells show together. Their print stands out most where they are laid on each other.
 */
function driftAlong(lines: Lines, groups: readonly Cells[], prints: readonly CellPatch[]): number {
  const looks = groups.map((cells) =>
    Array.from(groupBy(cells, lines.lineOf).values(), (some) => ({
      cell: some[0],
      sums: greenSums(some, prints),
    })),
  );
  const clearness = (drift: number) =>
    looks.reduce((all, parts, group) => {
      const look = new Float32Array(CELL_PIXELS);
      for (const { cell, sums } of parts) {
        const shift = shiftOf(cell, lines, drift) * lines.step;
        for (const i of INSIDE) look[i] += sums[i + shift];
      }
      return all + contrastIn(look) / groups[group].length;
    }, 0);
  let best = { drift: 0, clear: GAIN * clearness(0) };
  for (let drift = -MOST; drift <= MOST; drift += STEP) {
    const clear = clearness(drift);
    if (clear > best.clear) best = { drift, clear };
  }
  return best.drift;
}

/** The pixels of a patch that stay in it wherever it is moved. */
const INSIDE = Array.from({ length: CELL_PIXELS }, (_, i) => i).filter((i) =>
  [i % CELL, Math.floor(i / CELL)].every((place) => place >= MOST && place < CELL - MOST),
);

function greenSums(cells: Cells, prints: readonly CellPatch[]): Float32Array {
  const sums = new Float32Array(CELL_PIXELS);
  for (const cell of cells) for (let i = 0; i < CELL_PIXELS; i++) sums[i] += prints[cell][3 * i + 1];
  return sums;
}

/** How much the inside of a look varies, as a sum of squares. */
function contrastIn(look: Float32Array): number {
  let [sum, squares] = [0, 0];
  for (const i of INSIDE) {
    sum += look[i];
    squares += look[i] ** 2;
  }
  return squares - sum ** 2 / INSIDE.length;
}

/** A patch cut so many pixels further right and down; where it ends its border goes on. */
function moved(cell: CellPatch, right: number, down: number): CellPatch {
  if (!right && !down) return cell;
  const patch = new Uint8Array(cell.length);
  const within = (place: number) => Math.max(0, Math.min(CELL - 1, place));
  for (let i = 0; i < CELL_PIXELS; i++) {
    const from = 3 * (within(Math.floor(i / CELL) + down) * CELL + within((i % CELL) + right));
    for (let channel = 0; channel < 3; channel++) patch[3 * i + channel] = cell[from + channel];
  }
  return patch;
}
