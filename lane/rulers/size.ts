import type { ModelSession } from '../core/sessions.ts';
import { type Axis, type Box, other, type PerAxis, type Span } from '../geometry/axis.ts';
import { cutOut, type GridGeometry, gridOf } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { type NumberedLine, readNumberedLine } from './numbered-lines.ts';

/** How surely a ruler stands right beside its grid. */
const BESIDE = 8;
/** From what on an end is a better guess than the one found, and from what on it is none. */
export const LIKELY_END = 1;
const SURE = 2;
const SMALLEST = 6;
/** The last digits of numbers come again ten cells further on. */
const NEAR = 5;
/**
 * Where a ruler is looked for: how many cells inwards of the line beside the grid as found, and in one of how many cells
 * along it. Most stand right there or were taken for the grid's own cells, some are deeper, and a table may pass for cells.
 */
const PLACES = [
  [0, 1],
  [-0.25, 1],
  [1, 1],
  [2, 3],
  [3, 3],
  [4, 3],
  [-1, 1],
];

/** A lattice as the rulers around it have it. */
export interface RulerSize {
  loc: GridGeometry;
  /** Along which axes they tell where it begins. */
  begins: PerAxis<boolean>;
  /** Along which axes they tell where it begins and ends. */
  tells: PerAxis<boolean>;
}

/**
 * Corrects which cells belong to the grid by the rulers around it: they say how many columns and rows there are, and
 * where the first one is. `loc` itself when they agree with it, null when there are none.
 */
export async function sizeByRulers(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<RulerSize | null> {
  const rulers: PerAxis<readonly NumberedLine[]> = { X: [], Y: [] };
  let told = settle(loc, rulers);
  const lookAlong = async (axis: Axis) => {
    rulers[axis] = await findRulers(model, image, loc, axis, told.box[other(axis)]);
    told = settle(loc, rulers);
  };
  await lookAlong('X');
  const [top, bottom] = told.box.Y;
  await lookAlong('Y');
  if (told.box.Y[0] !== top || told.box.Y[1] !== bottom) await lookAlong('X');
  if (!rulers.X.length && !rulers.Y.length) return null;
  const { box, begins, tells } = told;
  const counted = cutOut(gridOf(loc), box);
  if (Math.min(counted.cols, counted.rows) < SMALLEST) return null;
  const isAsFound = !box.X[0] && !box.Y[0] && counted.cols === loc.cols && counted.rows === loc.rows;
  return { loc: isAsFound ? loc : { ...counted, isCounted: true }, begins, tells };
}

/** The rulers along an axis, on both sides of the cells that the grid has across it. */
async function findRulers(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  axis: Axis,
  [first, last]: Span,
): Promise<NumberedLine[]> {
  const found: NumberedLine[] = [];
  for (const [outside, inwards] of [
    [first - 1, 1],
    [last + 1, -1],
  ]) {
    let ruler: NumberedLine | null = null;
    for (const [away, every] of PLACES)
      ruler ??= await readNumberedLine(model, image, loc, axis, outside + away * inwards, { every });
    if (ruler) found.push(ruler);
  }
  return found;
}

/** Which cells the grid has as its rulers tell, and how surely. */
function settle({ cols, rows, isAgreed }: GridGeometry, rulers: PerAxis<readonly NumberedLine[]>) {
  // A few numbers far apart may be a key's: they don't move a lattice that all else agrees on.
  const isTrusted = ({ step, ends }: NumberedLine) => step === 1 || !isAgreed || ends[0] === 0;
  const settleAxis = (axis: Axis, count: number) => {
    const along = rulers[axis];
    const across = rulers[other(axis)].map(({ line }) => Math.round(line));
    const begin = elect(0, [
      ...along.filter(isTrusted).map(({ ends, lead }): Vote => [ends[0], lead[0]]),
      ...across.filter((line) => line < count / 2).map((line): Vote => [line + 1, BESIDE]),
    ]);
    const end = elect(count - 1, [
      ...along.flatMap(({ ends, lead, step }): Vote[] => (step === 1 ? [[ends[1], lead[1]]] : [])),
      ...across.filter((line) => line >= count / 2).map((line): Vote => [line - 1, BESIDE]),
    ]);
    return { span: [begin.cell, end.cell] as Span, begins: begin.isSure, tells: begin.isSure && end.isSure };
  };
  const [X, Y] = [settleAxis('X', cols), settleAxis('Y', rows)];
  const box: Box = { X: X.span, Y: Y.span };
  return { box, begins: { X: X.begins, Y: Y.begins }, tells: { X: X.tells, Y: Y.tells } };
}

type Vote = readonly [cell: number, weight: number];

/** The cell that most speaks for; the one found where that is hardly more than for another, or little for one far off. */
function elect(found: number, votes: readonly Vote[]) {
  const sums = new Map<number, number>();
  for (const [cell, weight] of votes) sums.set(cell, (sums.get(cell) ?? 0) + weight);
  const [best, second] = [...sums].sort((a, b) => b[1] - a[1]);
  const lead = best === undefined ? 0 : best[1] - (second?.[1] ?? 0);
  const isNear = best !== undefined && Math.abs(best[0] - found) <= NEAR;
  return { cell: lead >= (isNear ? LIKELY_END : SURE) ? best[0] : found, isSure: lead >= SURE };
}
