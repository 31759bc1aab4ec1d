import type { EngineHost } from '../core/host.ts';
import type { Axis, AxisCells, Box, Lattice, PerAxis, Place, Span } from '../geometry/axis.ts';
import type { PixelImage } from '../image/types.ts';

/** Whether a cell of a lattice is filled with a bead. */
export type FillTest = (column: number, row: number) => boolean;

interface CellInk {
  /** The share of samples that are coloured or dark. */
  ink: number;
  mean: number;
  deviation: number;
}

/** More ink than any printed number or grid line leaves on paper. */
const isInked = ({ ink }: CellInk): boolean => ink > 0.55;
/** A grey or pale bead: evenly tinted, and darker than paper. */
const isTinted = ({ mean, deviation }: CellInk): boolean => mean < 225 && deviation < 20;

/** The pixels around a cell's centre, clear of grid lines. */
function middleOf({ pitch, origin }: AxisCells, cell: number): [start: number, end: number] {
  const start = Math.floor((cell + 0.5) * pitch + origin - 0.2 * pitch);
  return [start, start + middleSize(pitch)];
}

const middleSize = (pitch: number): number => Math.max(3, Math.floor(0.4 * pitch));

/** Small cells hold too few samples unless the step shrinks with them. */
export const adaptiveStep = (pitch: number): number => (middleSize(pitch) < 6 ? 1 : 2);

/** What the middle of a cell shows, sampled every `step` pixels; null where the picture's edge cuts it. */
function cellInk(
  { rgb, w, h }: PixelImage,
  { X, Y }: Lattice,
  [column, row]: Place,
  step: PerAxis<number>,
): CellInk | null {
  const [left, right] = middleOf(X, column);
  const [top, bottom] = middleOf(Y, row);
  if (left < 0 || top < 0 || right >= w || bottom >= h) return null;
  let inked = 0;
  let count = 0;
  let sum = 0;
  let squares = 0;
  for (let y = top; y < bottom; y += step.Y) {
    for (let x = left; x < right; x += step.X) {
      const i = (y * w + x) * 3;
      const max = Math.max(rgb[i], rgb[i + 1], rgb[i + 2]);
      const min = Math.min(rgb[i], rgb[i + 1], rgb[i + 2]);
      const grey = (rgb[i] + rgb[i + 1] + rgb[i + 2]) / 3;
      if (max < 130 || (max - min) / max > 0.16) inked++;
      sum += grey;
      squares += grey * grey;
      count++;
    }
  }
  const mean = sum / count;
  return { ink: inked / count, mean, deviation: Math.sqrt(Math.max(0, squares / count - mean * mean)) };
}

/** A fill test that looks at each cell once, however often it is asked. */
export function createFillTest(
  image: PixelImage,
  lattice: Lattice,
  stepOf: (pitch: number) => number,
): FillTest {
  const { X, Y } = lattice;
  const step = { X: stepOf(X.pitch), Y: stepOf(Y.pitch) };
  const known = new Int8Array(X.count * Y.count).fill(-1);
  return (column, row) => {
    const cell = row * X.count + column;
    if (known[cell] < 0) {
      const ink = cellInk(image, lattice, [column, row], step);
      known[cell] = ink && (isInked(ink) || isTinted(ink)) ? 1 : 0;
    }
    return known[cell] === 1;
  };
}

/**
 * How many cells of a column ("X") or row ("Y") are filled, between the given rows or columns. Most questions are
 * settled by a few cells: counting stops at `enough`.
 */
export function countFilled(
  filled: FillTest,
  axis: Axis,
  line: number,
  [first, last]: Span,
  enough = Number.POSITIVE_INFINITY,
): number {
  let count = 0;
  for (let at = first; at <= last && count < enough; at++) {
    if (axis === 'X' ? filled(line, at) : filled(at, line)) count++;
  }
  return count;
}

/** Logs why the filled cells along a box's edges count as filled. */
export function logEdgeCells({ log }: EngineHost, image: PixelImage, lattice: Lattice, { X, Y }: Box): void {
  const explain = (column: number, row: number) => {
    const ink = cellInk(image, lattice, [column, row], { X: 2, Y: 2 });
    if (!ink || (!isInked(ink) && !isTinted(ink))) return;
    log(
      `[EDGE_DBG] ${column},${row} ${JSON.stringify({ ...ink, inked: isInked(ink), tinted: isTinted(ink) })}`,
    );
  };
  for (const column of [X[0], X[1] - 1, X[1]]) for (let row = Y[0]; row <= Y[1]; row++) explain(column, row);
  for (const row of Y) for (let column = X[0]; column <= X[1]; column++) explain(column, row);
}
