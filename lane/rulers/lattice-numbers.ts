import type { ModelSession } from '../core/sessions.ts';
import type { PixelImage } from '../image/types.ts';
import type { Axis, AxisCells, Lattice } from '../lattice/axis.ts';
import { upperMedian } from '../math/numeric.ts';
import { findFirsts, fitNumbers, type PrintedCells, printedCells } from './counted-cells.ts';
import type { BandWindow } from './glyphs.ts';
import { numberInk } from './number-ink.ts';

/** A ruler among a lattice's lines of cells, which go on beyond the grid to the picture's edges. */
export interface NumberedLine {
  /** Which row of cells holds the numbers of columns, or which column those of rows. */
  line: number;
  /** The cell with the number 1, and how many there are up to the last number, counted as the lattice counts. */
  first: number;
  count: number;
  /** In every how many cells a number stands, but for the first one. */
  step: number;
  /** How many numbers say so. */
  votes: number;
  /** All numbers together fit well, and every cell has one: small ones can't each be read. */
  undisputed: boolean;
  /** Empty paper follows the last one: under a legend or a button there may be more. */
  ends: boolean;
}

/** Cells of a lattice along one axis and across it, as far as they lie in the picture. */
interface Field {
  image: PixelImage;
  axis: Axis;
  along: AxisCells;
  across: AxisCells;
  first: number;
  last: number;
}

const INK = 28;
/** Cells that a line must hold with print on even ground, and how far grounds may differ from one to the next. */
const PRINTED_MIN = 5;
/** Right beside the grid fewer do: small charts have short rulers. */
const PRINTED_BESIDE = 3;
const EVEN = 12;
/** Some rulers are tinted by turns, five cells long each. */
const GROUNDS = 2;
/** Cells without print that a ruler may have, and cells read beyond its ends. */
const GAP = 12;
const MORE = 3;
/** A cell's rim, where lines may run. */
const EDGE = 0.15;
/** A ruler at a picture's edge may lack so much of its depth, and its last cell a little of its length. */
const CUT_OFF = 0.3;
const CUT_SHORT = 0.08;
const LINES_READ = 12;
const VOTES_MIN = 6;
/** Rulers that number every fifth cell only or every tenth have few numbers, with nothing between them. */
const SPARSE = [5, 10];
const SPARSE_VOTES_MIN = 2;
/** A number is read whose digits are nearly three times as likely as chance. */
const READ = 1;
/** Where so many numbers are read, the next one would be, too: other print below a ruler isn't one. */
const LEGIBLE = 0.9;
/** What a cell without print says against a ruler, and what other print does. */
const EMPTY = -1;
const UNLIKELY = -1.5;
/** How well the numbers fit on average, and the share of cells that have one. */
const UNDISPUTED = 0.35;
const PRINTED = 0.9;
/** Digits of fewer pixels are told apart only when enlarged. */
export const SMALL_PITCH = 36;

/**
 * The rulers along an axis: right at the sides of the lattice or, when looked for everywhere, also among what was taken
 * for cells and what wasn't.
 */
export async function findNumberedLines(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  axis: Axis,
  everywhere: boolean,
): Promise<NumberedLine[]> {
  const along = lattice[axis];
  const across = lattice[axis === 'X' ? 'Y' : 'X'];
  const [length, depth] = axis === 'X' ? [image.w, image.h] : [image.h, image.w];
  const [first, last] = cellsWithin(along, length, CUT_SHORT);
  const field = { image, axis, along, across, first, last };
  const [top, bottom] = cellsWithin(across, depth, CUT_OFF);
  const fromSide = (line: number) => Math.min(Math.abs(line + 0.5), Math.abs(line + 0.5 - across.count));
  const promising: Stretch[] = [];
  for (let line = top; line <= bottom; line++) {
    const isBeside = fromSide(line) < 2;
    if (!everywhere && fromSide(line) > 1) continue;
    const stretch = evenlyPrinted(field, line, 1);
    if (stretch && stretch.printed >= (isBeside ? PRINTED_BESIDE : PRINTED_MIN)) promising.push(stretch);
  }
  promising.sort((a, b) => fromSide(a.line) - fromSide(b.line) || b.printed - a.printed);
  const cuts = promising.slice(0, LINES_READ).map((stretch) => cutStretch(field, stretch));
  // The first number is in the picture, or it can't tell where the grid begins.
  const zeros = await findFirsts(
    model,
    cuts,
    cuts.map(({ stretch }) => first - stretch.first - 1),
  );
  const found: NumberedLine[] = [];
  for (const [i, cut] of cuts.entries()) {
    const zero = zeros[i];
    const numbered = zero !== null && (await readWhole(model, field, cut, zero));
    if (numbered) found.push(numbered);
  }
  return found;
}

/** The first and the last cell of an endless lattice that lie inside the picture, but for a share of them. */
const cellsWithin = ({ origin, pitch }: AxisCells, size: number, cutOff: number): [number, number] => [
  Math.ceil(-origin / pitch - cutOff),
  Math.floor((size - origin) / pitch + cutOff) - 1,
];

/** Where a line of cells begins across its direction; one that sticks out of the picture is looked at as far as it shows. */
function sideOf({ image, axis, across }: Field, line: number): number {
  const depth = axis === 'X' ? image.h : image.w;
  return Math.max(0, Math.min(depth - across.pitch, across.origin + line * across.pitch));
}

/** The part of a line in which a ruler may lie. */
interface Stretch {
  line: number;
  first: number;
  last: number;
  printed: number;
}

/**
 * Where a line's cells hold a little print on one ground or two. Beads differ from cell to cell, and paper holds no
 * print. One in so many cells is looked at.
 */
function evenlyPrinted(field: Field, line: number, step: number): Stretch | null {
  const { image, axis, along, first, last } = field;
  const top = sideOf(field, line);
  let longest: Stretch | null = null;
  let stretch: Stretch | null = null;
  let grounds: readonly number[] = [];
  for (let k = first; k <= last; k += step) {
    const left = along.origin + k * along.pitch;
    const ground =
      axis === 'X'
        ? groundOfPrint(image, left, top, along.pitch)
        : groundOfPrint(image, top, left, along.pitch);
    if (ground < 0) continue;
    const others = grounds.filter((other) => Math.abs(other - ground) > EVEN);
    if (stretch && others.length < GROUNDS && k - stretch.last <= GAP) grounds = [ground, ...others];
    else {
      stretch = { line, first: k, last: k, printed: 0 };
      grounds = [ground];
    }
    stretch.last = k;
    stretch.printed++;
    if (!longest || stretch.printed > longest.printed) longest = stretch;
  }
  return (
    longest && {
      ...longest,
      first: Math.max(first, longest.first - MORE),
      last: Math.min(last, longest.last + MORE),
    }
  );
}

const SOME_CELLS = 14;

/**
 * The part of a window in which a ruler may lie, not longer than it takes to tell; the grid's cells may begin anywhere
 * along it. Null for most windows, which hold beads or nothing.
 */
export function partWithNumbers(
  image: PixelImage,
  window: BandWindow,
  axis: Axis,
  pitch: number,
): BandWindow | null {
  const [start, end, side, sideEnd] =
    axis === 'X'
      ? [window.x0, window.x1, window.y0, window.y1]
      : [window.y0, window.y1, window.x0, window.x1];
  const depth = axis === 'X' ? image.h : image.w;
  const square = Math.max(0, Math.min(depth - pitch, (side + sideEnd - pitch) / 2));
  const across = { origin: square, pitch, count: 1 };
  const last = Math.floor((end - start) / pitch) - 2;
  let longest: Stretch | null = null;
  for (const phase of [0, 0.25, 0.5, 0.75]) {
    const along = { origin: start + phase * pitch, pitch, count: last + 1 };
    const stretch = evenlyPrinted({ image, axis, along, across, first: 0, last }, 0, 2);
    if (stretch && stretch.printed > (longest?.printed ?? PRINTED_MIN - 1)) longest = stretch;
  }
  if (!longest) return null;
  const middle = start + ((longest.first + longest.last + 1) / 2) * pitch;
  const from = Math.max(start, Math.round(middle - (SOME_CELLS / 2) * pitch));
  const to = Math.min(end, Math.round(middle + (SOME_CELLS / 2) * pitch));
  return axis === 'X' ? { ...window, x0: from, x1: to } : { ...window, y0: from, y1: to };
}

const SAMPLES = 13;

/** The brightness of the ground in a cell with a little print; -1 for cells without any, and for busy ones. */
function groundOfPrint({ rgb, w }: PixelImage, left: number, top: number, pitch: number): number {
  const levels = new Uint16Array(256);
  const step = (0.76 * pitch) / (SAMPLES - 1);
  for (let j = 0; j < SAMPLES; j++) {
    const row = Math.floor(top + 0.12 * pitch + j * step) * w;
    // Green alone is close enough to brightness.
    for (let i = 0; i < SAMPLES; i++)
      levels[rgb[(row + Math.floor(left + 0.12 * pitch + i * step)) * 3 + 1]]++;
  }
  const count = SAMPLES * SAMPLES;
  let ground = 0;
  for (let below = levels[0]; below * 2 <= count; below += levels[ground]) ground++;
  let ink = 0;
  for (let level = 0; level < 256; level++) if (Math.abs(level - ground) >= INK) ink += levels[level];
  return ink >= 0.03 * count && ink <= 0.45 * count ? ground : -1;
}

interface CutStretch extends PrintedCells {
  stretch: Stretch;
  /** The numbers stand side by side. */
  across: boolean;
  pitch: number;
}

function cutStretch(field: Field, stretch: Stretch): CutStretch {
  const { image, axis, along, across } = field;
  const { line, first, last } = stretch;
  const length = axis === 'X' ? image.w : image.h;
  const start = Math.max(0, Math.round(along.origin + first * along.pitch));
  const end = Math.min(length, Math.round(along.origin + (last + 1) * along.pitch));
  const side = Math.round(sideOf(field, line));
  const sideEnd = Math.floor(sideOf(field, line) + across.pitch);
  const [direction, window] =
    axis === 'X'
      ? (['x', { x0: start, x1: end, y0: side, y1: sideEnd }] as const)
      : (['y', { x0: side, x1: sideEnd, y0: start, y1: end }] as const);
  const zoom = along.pitch < SMALL_PITCH ? 2 : 1;
  const ink = numberInk(image, window, direction, along.pitch, zoom);
  const comb = {
    bPhi: (along.origin + (first + 0.5) * along.pitch - start) * zoom,
    pitch: along.pitch * zoom,
    kMin: 0,
    kMaxAll: last - first,
  };
  return { ...printedCells(ink, direction, comb), stretch, across: axis === 'X', pitch: comb.pitch };
}

/**
 * Reads all numbers of a stretch, the first of which follows cell `zero`. A ruler that goes on beyond its ends is read
 * again as far as it reaches.
 */
async function readWhole(
  model: ModelSession,
  field: Field,
  cut: CutStretch,
  zero: number,
): Promise<NumberedLine | null> {
  const { stretch, cells } = cut;
  if (zero < 0 && stretch.first > field.first) {
    const earlier = Math.max(field.first, stretch.first + zero);
    const whole = cutStretch(field, { ...stretch, first: earlier });
    return readWhole(model, field, whole, zero + stretch.first - earlier);
  }
  const fit = await fitNumbers(model, [cut], ({ k }) => [String(k - zero).length]);
  if (!fit) return null;
  const fits = new Map(cells.map((cell) => [cell.k - zero, fit(cell, cell.k - zero)]));
  const { line, first, last } = stretch;
  const { step, most, ...counted } = countedBest(fits, last - first - zero);
  let { count } = counted;
  const inkAt = (number: number) => inkIn(cut, number + zero);
  const read = [...fits]
    .filter(([number, fits]) => isNumbered(number, step) && number <= count && fits > READ)
    .map(([number]) => number);
  const votes = read.length;
  if (step > 1)
    return votes < SPARSE_VOTES_MIN
      ? null
      : { line, first: first + zero + 1, count, step, votes, undisputed: false, ends: false };
  if (votes < VOTES_MIN) return null;
  // Where each number is read, a key below that looks a little like later ones isn't counted.
  if (votes >= LEGIBLE * read[votes - 1])
    count = read.findLast((number, i) => number <= read[i - 2] + 3) ?? count;
  const typical = upperMedian(read.map(inkAt));
  // Digits that are small can't all be read, yet they have about as much ink as the numbers before.
  const mayBe = (number: number) =>
    (fits.get(number) ?? UNLIKELY) > UNLIKELY &&
    inkAt(number) > 0.5 * typical &&
    inkAt(number) < 2.2 * typical;
  const isEmpty = (number: number) => inkAt(number) < 0.25 * typical;
  if (votes < LEGIBLE * count) while (mayBe(count + 1)) count++;
  else if (mayBe(count + 1) && isEmpty(count + 2)) count++;
  if (first + zero + 1 + count >= last && last < field.last) {
    const longer = { ...stretch, last: Math.min(field.last, last + count) };
    return readWhole(model, field, cutStretch(field, longer), zero);
  }
  const ends = isEmpty(count + 1);
  let printed = 0;
  for (let number = 1; number <= count; number++) if (!isEmpty(number)) printed++;
  const undisputed = most >= UNDISPUTED * count && printed >= PRINTED * count;
  return { line, first: first + zero + 1, count, step, votes, undisputed, ends };
}

/** Whether a ruler that numbers every so many cells has a number in this one. */
const isNumbered = (cell: number, step: number): boolean => cell === 1 || (cell > 0 && cell % step === 0);

/** The way of counting that fits a ruler's cells best, up to which cell it does so, and how well. */
function countedBest(fits: ReadonlyMap<number, number>, cells: number) {
  let best = { step: 1, count: 0, most: 0 };
  for (const step of [1, ...SPARSE]) {
    for (let cell = 1, sum = 0; cell <= cells; cell++) {
      if (isNumbered(cell, step)) sum += fits.get(cell) ?? EMPTY;
      else if (fits.has(cell)) sum += UNLIKELY;
      if (sum > best.most) best = { step, count: cell, most: sum };
    }
  }
  return best;
}

/** How many ink pixels there are in the middle of a cell of the stretch, away from lines around it. */
function inkIn({ ink: { ink, w, h }, across, pitch }: CutStretch, k: number): number {
  const start = Math.max(0, Math.round((k + EDGE) * pitch));
  const end = Math.round((k + 1 - EDGE) * pitch);
  const depth = across ? h : w;
  const [top, bottom] = [Math.round(EDGE * depth), Math.round((1 - EDGE) * depth)];
  const [x0, x1, y0, y1] = across
    ? [start, Math.min(end, w), top, bottom]
    : [top, bottom, start, Math.min(end, h)];
  let sum = 0;
  for (let y = y0; y < y1; y++) for (let x = x0; x < x1; x++) sum += ink[y * w + x];
  return sum;
}
