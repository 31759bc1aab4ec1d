import { scoreAlike } from '../../cells/alike.ts';
import { cropCell, cropPlace, isBlank } from '../../cells/crop.ts';
import { readMargin } from '../../cells/logits.ts';
import { blankProbability, codeOf } from '../../cells/model.ts';
import { areNumbers } from '../../cells/numbers.ts';
import { cellMedian, isOneColour, middleColour } from '../../cells/patch.ts';
import { samplePrinted } from '../../cells/sample.ts';
import { beadName, codeKey } from '../../colour/codes.ts';
import { MARD } from '../../colour/mard.ts';
import type { ModelSession } from '../../core/sessions.ts';
import {
  type AxisCells,
  type Box,
  cellsOf,
  copyBox,
  inward,
  isSameBox,
  type Lattice,
  lineIn,
  other,
  type Place,
  SIDES,
  type Span,
} from '../../geometry/axis.ts';
import { cutOut, type GridGeometry, geometryOf, gridOf } from '../../geometry/lattice.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { isPlainCell } from '../borders.ts';

/**
 * Gives back what a smaller box cut off on each side where beads' codes can be read, as far as print reaches. Parts of a
 * figure may only lie beyond what another side got back.
 */
export async function keepCodes(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  whole: Box,
  smaller: Box,
): Promise<Box> {
  const loc = geometryOf(lattice);
  const kept = copyBox(smaller);
  for (const side of SIDES) {
    const { axis, end } = side;
    const lines = Math.abs(whole[axis][end] - smaller[axis][end]);
    if (!lines) continue;
    const first = end ? smaller[axis][1] + 1 : whole[axis][0];
    const across = smaller[other(axis)];
    const cells = Array.from({ length: lines }, (_, i) => cellsOf({ axis, line: first + i, across })).flat();
    const printed = samplePrinted(cells.length / lines, lines, (i) => cropPlace(image, loc, ...cells[i]));
    if (printed.length < 4 || !(await holdsCodes(model, printed))) continue;
    const isBare = (line: number) =>
      cellsOf(lineIn(whole, axis, line)).every((place) => isPlainCell(image, lattice, ...place));
    let line = whole[axis][end];
    while (line !== smaller[axis][end] && isBare(line)) line += inward(side);
    kept[axis][end] = line;
  }
  return isSameBox(kept, smaller) ? kept : keepCodes(model, image, lattice, whole, kept);
}

/** Fewer cells with codes may be something else. */
const FEWEST = 2;
const ENOUGH = 12;
/** Most of a line's print are codes, unless it is a key's or a ruler's. What marks empty cells is none. */
const CODED_LINE = 0.6;

/** Lets a box out over the lines of cells beside it in which beads' codes can be read. */
export async function growOverCodes(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  box: Box,
): Promise<Box> {
  const loc = geometryOf(lattice);
  const grown = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    const outward = -inward(side);
    const isCoded = (line: number) => isChartLine(model, image, loc, cellsOf(lineIn(grown, axis, line)));
    let line = grown[axis][end] + outward;
    while (line >= 0 && line < lattice[axis].count && (await isCoded(line))) line += outward;
    grown[axis][end] = line - outward;
  }
  return grown;
}

/** Whether a line of cells is one of a chart's, with beads whose codes can be read. */
export const isChartLine = async (
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  line: readonly Place[],
): Promise<boolean> => (await beadsAlong(model, image, loc, line, ENOUGH)).length > 0;

/** The beads in a line of cells whose codes can be read, or in so many of them; none unless the line is a chart's. */
export async function beadsAlong(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  line: readonly Place[],
  most = line.length,
): Promise<CodedCell[]> {
  const printed = line.map((place) => cropPlace(image, loc, ...place)).filter((cell) => !isBlank(cell));
  const some = printed.filter((_, i) => i % Math.ceil(printed.length / most) === 0);
  if (some.length < FEWEST) return [];
  const { codes, empty } = await findCodes(model, some);
  const beads = codes.filter(isOnOtherColour(empty));
  const areEnough = beads.length >= FEWEST && beads.length >= CODED_LINE * (some.length - empty.length);
  const isRuler = areNumbers(
    beads.map(({ code }) => code),
    beads.map(({ cell }) => cellMedian(cell)),
  );
  return areEnough && !isRuler ? beads : [];
}

/**
 * Lets a lattice that has fewer cells than its chart out to the furthest lines in which beads' codes can be read, also
 * over empty ones; not where more lines than it lacks have codes, since some of those are a key's.
 */
export async function reachCodes(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  size: Pick<GridGeometry, 'cols' | 'rows'>,
): Promise<GridGeometry> {
  const box: Box = { X: [0, loc.cols - 1], Y: [0, loc.rows - 1] };
  for (const axis of ['X', 'Y'] as const) {
    const { [axis]: span, [other(axis)]: across } = box;
    const missing = (axis === 'X' ? size.cols : size.rows) - (span[1] + 1);
    const reach = async (edge: number, outward: number) => {
      let more = missing;
      while (
        more > 0 &&
        !(await isChartLine(model, image, loc, cellsOf({ axis, line: edge + more * outward, across })))
      )
        more--;
      return Math.max(0, more);
    };
    const before = await reach(span[0], -1);
    const after = await reach(span[1], 1);
    if (before + after <= missing) box[axis] = [-before, span[1] + after];
  }
  return { ...loc, ...cutOut(gridOf(loc), box) };
}

/** A ruler's numbers, of which some look empty and some like codes, all stand on one colour. */
function isOnOtherColour(empty: readonly CellPatch[]): (coded: CodedCell) => boolean {
  if (!empty.length) return () => true;
  const ground = middleColour(empty.map(cellMedian));
  return ({ cell }) => !isOneColour(cellMedian(cell), ground);
}

/** Whether another size for a lattice would leave out lines where beads' codes can be read. */
export async function losesCodes(
  model: ModelSession,
  image: PixelImage,
  now: GridGeometry,
  next: GridGeometry,
): Promise<boolean> {
  const kept = (from: AxisCells, { origin, count }: AxisCells): Span => {
    const first = Math.round((origin - from.origin) / from.pitch);
    return [Math.max(0, first), Math.min(from.count, first + count) - 1];
  };
  const [lattice, smaller] = [gridOf(now), gridOf(next)];
  const whole: Box = { X: [0, now.cols - 1], Y: [0, now.rows - 1] };
  const rest: Box = { X: kept(lattice.X, smaller.X), Y: kept(lattice.Y, smaller.Y) };
  const box = await keepCodes(model, image, lattice, whole, rest);
  return !isSameBox(box, rest);
}

/** Whether beads' codes can be read right beside a lattice: then it lacks a part of the grid. */
export const hasCodesBeside = (
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<boolean> => {
  const { originX, originY, pitchX, pitchY, cols, rows } = loc;
  const wider = { originX: originX - pitchX, originY: originY - pitchY, cols: cols + 2, rows: rows + 2 };
  return losesCodes(model, image, { ...loc, ...wider }, loc);
};

/** How much smaller the share of codes read may be by chance. */
const NOISE = 0.1;

/** Whether another lattice cuts through codes that can be read on the present one. */
export const cutsCodes = async (
  model: ModelSession,
  image: PixelImage,
  now: GridGeometry,
  next: GridGeometry,
): Promise<boolean> =>
  (await codeShareOn(model, image, next)) < (await codeShareOn(model, image, now)) - NOISE;

/** Whether the codes of beads can be read in a lattice's cells. */
export const fitsCodes = async (
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<boolean> => (await codeShareOn(model, image, loc)) >= CODED;

async function codeShareOn(model: ModelSession, image: PixelImage, loc: GridGeometry): Promise<number> {
  const printed = samplePrinted(loc.cols, loc.rows, (i) => cropCell(image, loc, i));
  return printed.length ? codeShare(model, printed) : 0;
}

/** The share of printed cells that are read where they hold codes: blurred ones aren't. */
const CODED = 0.4;

const holdsCodes = async (model: ModelSession, cells: readonly CellPatch[]): Promise<boolean> =>
  (await codeShare(model, cells)) >= CODED;

/** The share of cells whose code is surely read, and one that beads have. */
export const codeShare = async (model: ModelSession, cells: readonly CellPatch[]): Promise<number> =>
  (await findCodes(model, cells)).codes.length / cells.length;

interface CodedCell {
  cell: CellPatch;
  code: string;
}

export async function findCodes(
  model: ModelSession,
  cells: readonly CellPatch[],
): Promise<{ codes: CodedCell[]; empty: CellPatch[] }> {
  const scores = await scoreAlike(model, cells);
  const isEmpty = (_: CellPatch, i: number): boolean => (blankProbability(scores, i) ?? 0) >= 0.5;
  const codes = cells.flatMap((cell, i): CodedCell[] => {
    const code = beadName(codeKey(codeOf(scores, i)));
    const isCode = !isEmpty(cell, i) && readMargin(scores, i) >= 2 && MARD.has(code);
    return isCode ? [{ cell, code }] : [];
  });
  return { codes, empty: cells.filter(isEmpty) };
}
