import {
  type AxisCells,
  allOf,
  type Box,
  type CellLine,
  copyBox,
  inward,
  isSameBox,
  type Lattice,
  lineIn,
  other,
  SIDES,
  type Side,
  type Span,
  strides,
} from '../../geometry/axis.ts';
import { luma709 } from '../../image/luma.ts';
import type { PixelImage } from '../../image/types.ts';
import { differenceFromBoth, mean, median } from '../../math/numeric.ts';
import { endsAsCrossed, endsAtBorder, isCrossedAlike } from './long-borders.ts';

/** Lines between cells are looked at away from those that cross them. */
const FROM = 0.2;
const TO = 0.8;
/** Where a cell's print stands, and what lies on both sides of it. */
const PRINT: Span = [0.3, 0.7];
const BEFORE_PRINT: Span = [0.1, 0.22];
const AFTER_PRINT: Span = [0.78, 0.9];
/** In every how many cells a ruler has a number. */
const NUMBERED = [1, 2, 5, 10];
/** Numbers make a cell's middle darker or lighter by more, in levels of brightness. */
const FAINTEST_PRINT = 4;
/** They stand out by so many times what moiré and noise make of as many cells. */
const PRINTED = 3.5;
/** A single number has to stand out so many times as much as chance makes one of them do. */
const SINGLE = 2.3;
/** Pixels from a line at which the paper beside it is seen; between cells drawn as tiles, in pitches. */
const BESIDE = 3;
const BESIDE_GAP = 0.2;
/** The edge of a bead or of a digit counts no more than a clear line. */
const MOST = 12;
/** How far a line may lie off its place, in pitches. */
const SLACK = 0.1;
/** Moiré in empty cells of a photographed screen may look like so many times as much print. */
const MOIRE = 2;
/** Lines fainter than this are none, and so are those that stand out less from all else that repeats from cell to cell. */
const FAINTEST = 0.8;
const CLEAR = 4;
/** Between fewer of the cells run the lines that part a ruler into fives or tens. */
const COMMON = 0.3;
/** Lines of one grid are as strong as each other, but for this share. */
const UNLIKE = 0.5;
/** Those of one axis are all but equal where beads don't hide them. */
const AS_STRONG = 0.2;

/**
 * Lets a box out over empty cells, as far as the lines between them run on. Along a whole row even faint ones are seen:
 * laid over one another, its cells show nothing else, neither moiré nor noise. A ruler's cells hold numbers. On a screen
 * photographed by hand moiré may pass for those, so there the border beyond the cells tells more. It may pass for lines,
 * too: `onScreen` is how far a grid on one can reach at most.
 */
export function growOverEmptyCells(
  image: PixelImage,
  lattice: Lattice,
  box: Box,
  onScreen: Box | null = null,
): Box {
  const grown = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    let last = lookAlong(image, lattice, lineIn(grown, axis, grown[axis][end]), !onScreen);
    while (!onScreen || (grown[axis][end] - onScreen[axis][end]) * inward(side) > 0) {
      const line = grown[axis][end] - inward(side);
      const next = lookAlong(image, lattice, lineIn(grown, axis, line), !onScreen);
      const goesOn = onScreen
        ? goesOnInMoire(image, lattice, grown, side, next)
        : isLinedAndEmpty(next) || goesOnUnderMark(last, next);
      if (!goesOn) break;
      // A saved picture's clear lines leave faint ones beside them.
      if (isLinedAndEmpty(last) && next.strength < UNLIKE * last.strength) break;
      grown[axis][end] = line;
      last = next;
    }
  }
  return grown;
}

/** A grid may end without a border; then the lines that cross its last cells are as strong as before. */
function goesOnInMoire(image: PixelImage, lattice: Lattice, box: Box, side: Side, next: SeenLine): boolean {
  const { axis, end } = side;
  const last = lineIn(box, axis, box[axis][end]);
  const cells = { ...last, line: last.line - inward(side) };
  const isEnd = () =>
    (next.isClear && endsAsCrossed(image, lattice, cells, end)) || endsAtBorder(image, lattice, cells, end);
  if (next.print.any < MOIRE && isEnd()) return true;
  return isLinedAndEmpty(next) && isCrossedAlike(image, lattice, cells, last);
}

/** Of a long ruler's numbers none stands alone: where lines run on as strong as before, that is a watermark's print. */
const goesOnUnderMark = (last: SeenLine, next: SeenLine): boolean =>
  last.isClear &&
  next.isClear &&
  Math.abs(next.strength - last.strength) <= AS_STRONG * last.strength &&
  next.print.numbers < 1;

const isLinedAndEmpty = (line: SeenLine): boolean => line.isClear && line.isCommon && line.print.any < 1;

/** Whether lines run between empty cells there: then they belong to a grid, not to the paper beside it. */
export const isEmptyLine = (image: PixelImage, lattice: Lattice, cells: CellLine): boolean =>
  isLinedAndEmpty(lookAlong(image, lattice, cells));

/**
 * Cuts off what lies beyond a grid's empty cells without lines as strong as theirs: to whoever judges cell by cell, a
 * photographed screen's own pixels look like lines. Null when there is nothing to cut.
 */
export function cutUnlined(image: PixelImage, lattice: Lattice, box: Box): Box | null {
  const cut = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    // Paper beside a grid takes less than half of the box; further in are beads whose lines can't be seen.
    const middle = (box[axis][0] + box[axis][1]) / 2;
    let strongest = 0;
    for (let line = cut[axis][end]; (middle - line) * inward(side) > 0; line += inward(side)) {
      const seen = lookAlong(image, lattice, lineIn(cut, axis, line));
      if (seen.isClear) {
        if (strongest < UNLIKE * seen.strength && seen.print.any < 1) cut[axis][end] = line;
        break;
      }
      strongest = Math.max(strongest, seen.strength);
    }
  }
  return isSameBox(cut, box) ? null : cut;
}

/** How much stands out in the middle of cells; from 1 on it surely is print. */
interface Print {
  any: number;
  /** What comes again at even distances, or may do so beyond a short line. */
  numbers: number;
}

/** What is seen of lines and print along a whole line of cells. */
interface SeenLine {
  strength: number;
  isClear: boolean;
  /** The lines run between most cells, or at least between more than a ruler's fives and tens. */
  isCommon: boolean;
  /** Measured when it is asked for. */
  readonly print: Print;
}

function lookAlong(image: PixelImage, lattice: Lattice, cells: CellLine, mayBeTiles = true): SeenLine {
  const light = lightAlong(image, lattice, cells);
  if (!light) return { strength: 0, isClear: false, isCommon: false, print: { any: 1, numbers: 1 } };
  const [along, span] = [lattice[other(cells.axis)], cells.across];
  const thin = measureLines(light, along, span, BESIDE);
  // Moiré is as wide as the gaps between tiles.
  const gaps =
    thin.isClear || !mayBeTiles
      ? null
      : measureLines(light, along, span, Math.round(BESIDE_GAP * along.pitch));
  const { strength, isClear, isCommon } = gaps?.isClear && gaps.width > BESIDE ? gaps : thin;
  return {
    strength,
    isClear,
    isCommon,
    get print() {
      return printAlong(light, along, span);
    },
  };
}

/** How bright a line of cells is from place to place, as a whole or in one colour; null when it reaches out of the picture. */
export function lightAlong(
  { rgb, w, h }: PixelImage,
  lattice: Lattice,
  { axis, line }: Pick<CellLine, 'axis' | 'line'>,
  levelAt = luma709,
): Float32Array | null {
  const { origin, pitch, count } = lattice[axis];
  if (line < 0 || line >= count) return null;
  const { size, step, acrossSize, acrossStep } = strides(other(axis), w, h);
  const from = Math.round(origin + (line + FROM) * pitch);
  const to = Math.round(origin + (line + TO) * pitch);
  if (from < 0 || to >= acrossSize) return null;
  const light = new Float32Array(size);
  for (let across = from; across <= to; across++) {
    for (let i = 0; i < size; i++) light[i] += levelAt(rgb, (across * acrossStep + i * step) * 3);
  }
  return light.map((sum) => sum / (to - from + 1));
}

/** How much stands out where cells meet, and how much elsewhere, when all of them are laid over one another. */
function measureLines(
  light: Float32Array,
  { origin, pitch }: AxisCells,
  [first, last]: Span,
  beside: number,
): Pick<SeenLine, 'strength' | 'isClear' | 'isCommon'> & { width: number } {
  const half = Math.floor(pitch / 2);
  const changeAt = (at: number): number => {
    const change = light[at] - (light[at - beside] + light[at + beside]) / 2;
    return Math.max(-MOST, Math.min(MOST, change));
  };
  const starts = allOf([first, last + 1])
    .map((border) => Math.round(origin + border * pitch) - half)
    .filter((start) => start >= beside && start + 2 * half + beside < light.length);
  const { sums, shared } = layOver(starts, 2 * half + 1, changeAt);
  const slack = Math.max(1, Math.round(SLACK * pitch));
  const clearest = (one: number, other: number) =>
    Math.abs(shared[other]) > Math.abs(shared[one]) ? other : one;
  const peak = [...shared.keys()].filter((i) => Math.abs(i - half) <= slack).reduce(clearest);
  const strength = Math.abs(shared[peak]) / (starts.length - 1);
  const width = widthAt(shared, peak);
  const reach = slack + beside + (width + 1) / 2;
  const elsewhere = sums.filter((_, i) => Math.abs(i - half) > reach);
  const rest = Math.hypot(...elsewhere) / Math.sqrt(elsewhere.length) / starts.length;
  const isClear = width <= beside && strength >= FAINTEST && strength >= CLEAR * rest;
  const side = Math.sign(shared[peak]);
  const isSeen = (start: number) =>
    [-1, 0, 1].some((by) => side * changeAt(start + peak + by) >= strength / 4);
  return { strength, isClear, isCommon: starts.filter(isSeen).length >= COMMON * starts.length, width };
}

/**
 * The changes of brightness in stretches of one length, laid over one another. A line is what they share: the one that
 * stands out most may be the edge of something else.
 */
function layOver(starts: readonly number[], length: number, changeAt: (at: number) => number) {
  const sums = new Float32Array(length);
  const furthest = new Float32Array(length);
  for (const start of starts) {
    for (let i = 0; i < length; i++) {
      const change = changeAt(start + i);
      sums[i] += change;
      if (Math.abs(change) > Math.abs(furthest[i])) furthest[i] = change;
    }
  }
  return { sums, shared: sums.map((sum, i) => sum - furthest[i]) };
}

/** How many places around a peak stand out at least half as much. */
function widthAt(shared: Float32Array, peak: number): number {
  const isLine = (i: number) => shared[i] / shared[peak] >= 0.5;
  let [from, to] = [peak, peak];
  while (from > 0 && isLine(from - 1)) from--;
  while (to < shared.length - 1 && isLine(to + 1)) to++;
  return to - from + 1;
}

/**
 * How much print the cells show. A ruler may have a number in every second, fifth or tenth of them only; what moiré and
 * noise do to their middles, they do to the paper beside them, too.
 */
function printAlong(light: Float32Array, { origin, pitch }: AxisCells, [first, last]: Span): Print {
  const print: number[] = [];
  const unrest: number[] = [];
  for (let cell = first; cell <= last; cell++) {
    const place = (share: number) => Math.max(0, Math.round(origin + (cell + share) * pitch));
    const brightness = ([from, to]: Span) => mean(light.subarray(place(from), place(to) + 1));
    const [before, after] = [brightness(BEFORE_PRINT), brightness(AFTER_PRINT)];
    // One of the two may be off because a bold line runs there.
    print.push(differenceFromBoth(brightness(PRINT), before, after));
    unrest.push(Math.abs(after - before));
  }
  // Bold lines and wide numbers beside some cells' middles are no unrest.
  const noise = 1 + 0.74 * median(unrest);
  const clearness = (value: number, least: number) =>
    Math.abs(value) / Math.max(FAINTEST_PRINT, least * noise);
  const numbered = NUMBERED.flatMap((every) =>
    print.slice(0, every).map((_, start) => {
      const some = print.filter((_, i) => i % every === start);
      return some.length < 2 ? 0 : clearness(middleOf(some), PRINTED / Math.sqrt(some.length));
    }),
  );
  const chance = Math.sqrt(2 * Math.log(print.length));
  const any = Math.max(...numbered, ...print.map((value) => clearness(value, SINGLE * chance)));
  return { any, numbers: print.length < 2 * Math.max(...NUMBERED) ? any : Math.max(...numbered) };
}

/** The median, or of two values the smaller one. */
function middleOf(values: readonly number[]): number {
  if (values.length > 2) return median([...values]);
  const [a, b] = values;
  return a * b <= 0 ? 0 : Math.min(Math.abs(a), Math.abs(b));
}
