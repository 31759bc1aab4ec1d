import { beadName, codeKey } from '../colour/codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import { MARD } from '../colour/mard.ts';
import type { CellPatch } from '../image/types.ts';
import { upperMedian } from '../math/numeric.ts';
import { cellsByCode } from './buckets.ts';
import type { CellCodes } from './cell-codes.ts';
import { type CellLogits, readMargin } from './logits.ts';
import { areNumbers } from './numbers.ts';
import { cellMedian, markIn, middleColour } from './patch.ts';
import { findSharedMark } from './shared-mark.ts';

/** So many lines of cells on each side of a grid. */
export interface OuterLines {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** A ruler has one line of numbers, seldom two. */
const MAX_LINES = 2;
/** Fewer numbers could be anything. */
const MIN_NUMBERS = 3;
/** In every how many cells one stands, and the share of them that can be told from dirt. */
const NUMBERED = [1, 2, 5, 10];
const EVEN = 0.6;
/** A few numbers look like codes that the chart has. */
const MAX_BEADS = 0.25;
/** Where empty cells inside the chart are marked too, print says nothing about a line. */
const MAX_MARKED = 0.25;
/** Where so much of the print surely reads as codes, it's beads, however few. Of a ruler's numbers far fewer do. */
const CODES = 0.6;
const SURE = 2;
/** Of a ruler's numbers some are misread. */
const COUNTED = 0.8;
/** A line of beads that are hard to read, or among marked empty cells, is at least so full of the chart's. */
const BEAD_LINE = 0.3;
const MIN_BEADS = 4;
/** Pegs and crosses mark all empty cells, which are a good part of a line without many beads. */
const MARKED_LINE = 0.5;
/** How far a ruler's band differs from empty cells at least. */
const BAND_APART = 24;
/** Print differs from its ground by more, and by twice as much as what empty cells show, such as a checked ground. */
const PRINT = 120;
export const SIDES = ['left', 'right', 'top', 'bottom'] as const;
/** Enough cells to judge many by. */
const SAMPLE = 12;
/** Fewer beads may stand in a line like a key by chance. */
const MIN_NAMED = 4;

/** What outer lines are judged by. */
interface Judged {
  cells: readonly CellPatch[];
  codes: CellCodes;
  logits: CellLogits | null;
  cols: number;
  rows: number;
  doubtful: OuterLines;
  /** Cells that surely belong to the chart, and some empty ones of them. */
  inner: readonly number[];
  empty: readonly number[];
  print: PrintSigns;
}

/**
 * Finds the outer lines of cells that don't belong to the chart. `doubtful` lines on each side, which the lattice's box
 * left out, belong to it only when they hold beads. Of the others a ruler goes, with all that lies beyond it.
 */
export function findForeignLines(
  cells: readonly CellPatch[],
  codes: CellCodes,
  logits: CellLogits | null,
  cols: number,
  doubtful: OuterLines,
): OuterLines {
  const rows = codes.length / cols;
  const inner = cellsInside(deeper(doubtful, MAX_LINES), cols, rows);
  const empty = spread(
    inner.filter((i) => !codes[i]),
    20 * SAMPLE,
  );
  const print = printSigns(cells, codes, logits, empty);
  const judged = { cells, codes, logits, cols, rows, doubtful, inner, empty, print };
  const withBeads = takeInBeads(judged);
  const open = SIDES.filter((side) => withBeads[side] === doubtful[side]);
  return leaveOutKey(judged, leaveOutRulers(judged, leaveOutPaper(judged, withBeads, open), open));
}

/** Gives back to the chart the doubtful lines that hold beads, or its marked empty cells. */
function takeInBeads({
  cells,
  codes,
  logits,
  cols,
  rows,
  doubtful,
  inner,
  empty,
  print,
}: Judged): OuterLines {
  const foreign = { ...doubtful };
  // Beyond an empty line a single code may be anything, and several on bare paper are a list of the chart's beads.
  const isCoded = (line: readonly number[]) => {
    const ground = middleColour(line.filter((i) => !print.isIn(i)).map((i) => cellMedian(cells[i])));
    const beads = line.filter(
      (i) => print.isIn(i) && !(colourDistance(cellMedian(cells[i]), ground) < BAND_APART),
    );
    return beads.length >= MIN_BEADS && print.isCodes(line);
  };
  // Rulers on two sides would vouch for each other, so only the chart's inside counts here.
  const isInnerBead = beadTest(cells, codes, inner);
  // Marks of empty cells, which were found to be no codes; single digits look like some where the others have none.
  const marked = (some: readonly number[]) =>
    some.filter((i) => !codes[i] && logits?.emptiness[i] === 1).length;
  const mayBeMarked = empty.length < SAMPLE || marked(empty) >= MARKED_LINE * empty.length;
  const isMarked = (line: readonly number[]) => mayBeMarked && marked(line) >= MARKED_LINE * line.length;
  for (const side of SIDES) {
    const outside = (lines: number) =>
      outerLine(side, { ...foreign, [side]: foreign[side] - lines }, cols, rows);
    for (;;) {
      if (foreign[side] && (isMarked(outside(1)) || holdsBeads(outside(1), isInnerBead, print)))
        foreign[side]--;
      else if (foreign[side] > 1 && isCoded(outside(2))) foreign[side] -= 2;
      else break;
    }
  }
  return foreign;
}

type Side = keyof OuterLines;

/** Takes off lines of bare paper where the chart's empty cells are marked, with what lies beyond them. */
function leaveOutPaper(
  { cells, codes, cols, rows, empty }: Judged,
  before: OuterLines,
  open: readonly Side[],
): OuterLines {
  const foreign = { ...before };
  const isPaper = paperTest(cells, codes, empty);
  for (const side of open) {
    for (let depth = MAX_LINES; depth > 0 && foreign[side] === before[side]; depth--) {
      const off = before[side] + depth;
      if (isPaper(outerLine(side, { ...foreign, [side]: off - 1 }, cols, rows))) foreign[side] = off;
    }
  }
  return foreign;
}

/** Takes off a ruler's lines, as far as no bead lies outside them. */
function leaveOutRulers(
  { cells, codes, cols, rows, doubtful, empty, print }: Judged,
  before: OuterLines,
  sides: readonly Side[],
): OuterLines {
  const foreign = { ...before };
  const areMarked = empty.filter(print.isIn).length > MAX_MARKED * empty.length;
  const isBead = beadTest(cells, codes, cellsInside(doubtful, cols, rows));
  const isBand = bandTest(cells, codes, empty, print);
  // Pegs stand at even distances like a ruler's numbers, but all look the same.
  const arePegs = (line: readonly number[]) => findSharedMark(line.map((i) => cells[i])) !== null;
  const isForeign = (line: readonly number[]): boolean =>
    !areMarked && ((isRuler(line, isBead, print) && !arePegs(line)) || isBand(line));
  const open = new Set(sides);
  for (let depth = 0; depth < MAX_LINES; depth++) {
    for (const side of open) {
      const off = doubtful[side] + depth;
      const line = outerLine(side, { ...foreign, [side]: off }, cols, rows);
      // What lies beyond a ruler doesn't belong to the chart either.
      if (isForeign(line)) foreign[side] = off + 1;
      else if (line.some((i) => isBead(i) || print.isCode(i))) open.delete(side);
    }
  }
  return foreign;
}

/** Takes off a line that is the chart's key, printed right beside the grid in cells like its own. */
function leaveOutKey({ codes, cols, rows }: Judged, before: OuterLines): OuterLines {
  const foreign = { ...before };
  for (const side of SIDES) {
    const without = { ...foreign, [side]: foreign[side] + 1 };
    const beads = cellsByCode(codes, cellsInside(without, cols, rows));
    // A bead that stands in a single cell may be a misread one.
    const usual = [...beads.keys()].filter((code) => (beads.get(code)?.length ?? 0) > 1);
    const namesAll = (off: OuterLines) => {
      const line = outerLine(side, off, cols, rows).map((i) => codeKey(codes[i] ?? ''));
      const named = line.slice(line.findIndex(Boolean), line.findLastIndex(Boolean) + 1);
      return (
        named.length >= MIN_NAMED &&
        new Set(named).size === named.length &&
        named.every((code) => beads.has(code)) &&
        usual.every((code) => named.includes(code))
      );
    };
    // Stripes also have each bead once in a line, but in all of them.
    if (namesAll(foreign) && !namesAll(without)) foreign[side]++;
  }
  return foreign;
}

type CellTest = (cell: number) => boolean;

/** What the print in cells and lines says. */
interface PrintSigns {
  isIn: CellTest;
  /** It surely is a bead's code. */
  isCode: CellTest;
  /** So is most of a line's. */
  isCodes(line: readonly number[]): boolean;
}

function printSigns(
  cells: readonly CellPatch[],
  codes: CellCodes,
  logits: CellLogits | null,
  empty: readonly number[],
): PrintSigns {
  const strength = Math.max(PRINT, 2 * upperMedian(empty.map((i) => markIn(cells[i]))));
  const isIn: CellTest = (i) => markIn(cells[i]) > strength;
  const isCode: CellTest = (i) =>
    MARD.has(beadName(codeKey(codes[i] ?? ''))) && (!logits || readMargin(logits, i) >= SURE);
  const isCodes: PrintSigns['isCodes'] = (line) => {
    const printed = line.filter((i) => codes[i] || isIn(i));
    const coded = printed.filter(isCode);
    if (!coded.length || coded.length < CODES * printed.length || countsOn(line.map((i) => codes[i])))
      return false;
    return !areNumbers(
      coded.map((i) => codes[i]),
      coded.map((i) => cellMedian(cells[i])),
    );
  };
  return { isIn, isCode, isCodes };
}

/** Whether what was read as a line's codes are numbers: from cell to cell their last digits count up or down. */
function countsOn(line: CellCodes): boolean {
  const digits = line.flatMap((code, at) => (code ? [{ at, digit: Number(code.at(-1)) }] : []));
  if (new Set(digits.map(({ digit }) => digit)).size < MIN_NUMBERS) return false;
  return [1, -1].some((step) => {
    const starts = digits.map(({ at, digit }) => (digit - step * at + 10 * line.length) % 10);
    return starts.some(
      (start) => starts.filter((other) => other === start).length >= COUNTED * starts.length,
    );
  });
}

function holdsBeads(line: readonly number[], isBead: CellTest, print: PrintSigns): boolean {
  const beads = line.filter(isBead).length;
  return (beads >= MIN_BEADS && beads >= BEAD_LINE * line.length) || print.isCodes(line);
}

/** A line with print at even distances, yet hardly any bead. */
function isRuler(line: readonly number[], isBead: CellTest, print: PrintSigns): boolean {
  const printed = line.filter(print.isIn);
  if (printed.length < MIN_NUMBERS || !isEven(line.map(print.isIn)) || print.isCodes(line)) return false;
  return printed.filter(isBead).length <= MAX_BEADS * printed.length;
}

/** Whether most marks on a line stand at even distances, as numbers do; a watermark's, moiré's or a button's don't. */
function isEven(marks: readonly boolean[]): boolean {
  const most = EVEN * marks.filter(Boolean).length;
  return NUMBERED.some((every) =>
    marks.slice(0, every).some((_, start) => {
      const places = marks.filter((_, i) => i % every === start);
      const marked = places.filter(Boolean).length;
      return marked >= most && marked >= EVEN * places.length;
    }),
  );
}

/**
 * Tells whether a line is a ruler's band between its numbers: one colour all along, without codes, and another one than
 * the chart's empty cells have.
 */
function bandTest(
  cells: readonly CellPatch[],
  codes: CellCodes,
  empty: readonly number[],
  print: PrintSigns,
): (line: readonly number[]) => boolean {
  // Beads whose codes couldn't be read are no paper.
  const papers = empty.filter((i) => !print.isIn(i)).map((i) => cellMedian(cells[i]));
  return (line) => {
    if (papers.length < SAMPLE || line.some((i) => codes[i])) return false;
    const colours = line.map((i) => cellMedian(cells[i]));
    const band = middleColour(colours);
    const isOther = (paper: Rgb) => colourDistance(paper, band) > BAND_APART;
    const alike = colours.filter((colour) => colourDistance(colour, band) < BAND_APART / 2).length;
    return (
      alike >= 0.9 * line.length && papers.every(isOther) && line.filter(print.isIn).length <= line.length / 2
    );
  };
}

/** Tells whether a line's cells without a code lack the mark that all of a chart's empty cells have, such as a peg. */
function paperTest(
  cells: readonly CellPatch[],
  codes: CellCodes,
  empty: readonly number[],
): (line: readonly number[]) => boolean {
  const hasMark = empty.length >= SAMPLE ? findSharedMark(empty.map((i) => cells[i])) : null;
  if (!hasMark) return () => false;
  return (line) => {
    const others = line.filter((i) => !codes[i]);
    const paper = others.filter((i) => !hasMark(cells[i]));
    return (
      others.length >= Math.max(MIN_NUMBERS, BEAD_LINE * line.length) && paper.length >= 0.9 * others.length
    );
  };
}

const deeper = ({ left, right, top, bottom }: OuterLines, lines: number): OuterLines => ({
  left: left + lines,
  right: right + lines,
  top: top + lines,
  bottom: bottom + lines,
});

/** The cells that are left when lines are taken off, row by row. */
export function cellsInside({ left, right, top, bottom }: OuterLines, cols: number, rows: number): number[] {
  const inside: number[] = [];
  for (let row = top; row < rows - bottom; row++) {
    for (let column = left; column < cols - right; column++) inside.push(row * cols + column);
  }
  return inside;
}

/** The outermost line of a side of what is left; none where nothing is. */
function outerLine(side: Side, off: OuterLines, cols: number, rows: number): number[] {
  if (off.left + off.right >= cols || off.top + off.bottom >= rows) return [];
  const only: Record<Side, Partial<OuterLines>> = {
    left: { right: cols - off.left - 1 },
    right: { left: cols - off.right - 1 },
    top: { bottom: rows - off.top - 1 },
    bottom: { top: rows - off.bottom - 1 },
  };
  return cellsInside({ ...off, ...only[side] }, cols, rows);
}

const spread = (list: readonly number[], count: number): readonly number[] =>
  list.length <= count
    ? list
    : Array.from({ length: count }, (_, i) => list[Math.floor((i * list.length) / count)]);

/** Tells whether a cell's code occurs several times among others, and in the cell's colour. */
function beadTest(cells: readonly CellPatch[], codes: CellCodes, others: readonly number[]): CellTest {
  const cellsOf = cellsByCode(codes, others);
  return (cell) => {
    const code = codes[cell];
    if (!code) return false;
    const colour = cellMedian(cells[cell]);
    const isAlike = (other: number) => colourDistance(cellMedian(cells[other]), colour) < 40;
    return spread(cellsOf.get(codeKey(code)) ?? [], SAMPLE).filter(isAlike).length >= 3;
  };
}
