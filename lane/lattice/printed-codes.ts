import { cropCell } from '../cells/crop.ts';
import { readMargin } from '../cells/logits.ts';
import { blankProbability, codeOf, scoreCells } from '../cells/model.ts';
import { CELL } from '../cells/patch.ts';
import { samplePrinted } from '../cells/sample.ts';
import { codeKey } from '../colour/codes.ts';
import { MARD } from '../colour/mard.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { CellPatch, GridGeometry, PixelImage } from '../image/types.ts';
import { type AxisCells, type Box, copyBox, type Lattice, other, SIDES, type Span } from './axis.ts';
import { geometryOf } from './geometry.ts';

/** Gives back what a smaller box cut off on each side where beads' codes can be read. */
export async function keepCodes(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  whole: Box,
  smaller: Box,
): Promise<Box> {
  const loc = geometryOf(lattice);
  const kept = copyBox(smaller);
  for (const { axis, end } of SIDES) {
    const lines = Math.abs(whole[axis][end] - smaller[axis][end]);
    if (!lines) continue;
    const first = end ? smaller[axis][1] + 1 : whole[axis][0];
    const [from, to] = smaller[other(axis)];
    const length = to - from + 1;
    const printed = samplePrinted(lines * length, (i) => {
      const line = first + Math.floor(i / length);
      const along = from + (i % length);
      const index = axis === 'X' ? along * loc.cols + line : line * loc.cols + along;
      return cropCell(image, loc, index);
    });
    if (printed.length >= 4 && (await holdsCodes(model, printed))) kept[axis][end] = whole[axis][end];
  }
  return kept;
}

/**
 * Whether another size for a lattice would leave out lines where beads' codes can be read. With `reach`, only so many
 * lines beyond it are looked at: codes further on may be those of a key.
 */
export async function losesCodes(
  model: ModelSession,
  image: PixelImage,
  now: GridGeometry,
  next: GridGeometry,
  reach = Number.POSITIVE_INFINITY,
): Promise<boolean> {
  const axis = (pitch: number, origin: number, count: number): AxisCells => ({ pitch, origin, count });
  const lattice: Lattice = {
    X: axis(now.pitchX, now.originX, now.cols),
    Y: axis(now.pitchY, now.originY, now.rows),
  };
  const kept = (from: AxisCells, origin: number, count: number): Span => {
    const first = Math.round((origin - from.origin) / from.pitch);
    return [Math.max(0, first), Math.min(from.count, first + count) - 1];
  };
  const smaller: Box = {
    X: kept(lattice.X, next.originX, next.cols),
    Y: kept(lattice.Y, next.originY, next.rows),
  };
  const around = ([first, last]: Span, count: number): Span => [
    Math.max(0, first - reach),
    Math.min(count - 1, last + reach),
  ];
  const whole: Box = { X: around(smaller.X, now.cols), Y: around(smaller.Y, now.rows) };
  const box = await keepCodes(model, image, lattice, whole, smaller);
  return SIDES.some(({ axis, end }) => box[axis][end] !== smaller[axis][end]);
}

/** How much smaller the share of codes read may be by chance. */
const NOISE = 0.1;

/** Whether another lattice cuts through codes that can be read on the present one. */
export async function cutsCodes(
  model: ModelSession,
  image: PixelImage,
  now: GridGeometry,
  next: GridGeometry,
): Promise<boolean> {
  const shareOn = async (loc: GridGeometry): Promise<number> => {
    const printed = samplePrinted(loc.cols * loc.rows, (i) => cropCell(image, loc, i));
    return printed.length ? codeShare(model, printed) : 0;
  };
  return (await shareOn(next)) < (await shareOn(now)) - NOISE;
}

const holdsCodes = async (model: ModelSession, cells: readonly CellPatch[]): Promise<boolean> =>
  (await codeShare(model, cells)) >= 0.4;

/** The share of cells whose code is surely read, and one that beads have. */
export async function codeShare(model: ModelSession, cells: readonly CellPatch[]): Promise<number> {
  const scores = await scoreCells(model, cells, CELL);
  const isCode = (_: CellPatch, i: number): boolean =>
    (blankProbability(scores, i) ?? 0) < 0.5 &&
    readMargin(scores.letter, scores.num, i) >= 2 &&
    MARD.has(codeKey(codeOf(scores, i)));
  return cells.filter(isCode).length / cells.length;
}
