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

/** Fewer numbers could be anything. */
const MIN_NUMBERS = 3;
/** In every how many cells one stands, and the share of them that can be told from dirt. */
const NUMBERED = [1, 2, 5, 10];
const EVEN = 0.6;
/** A few numbers look like codes that the chart has. */
const MAX_BEADS = 0.25;
/** Where so much of the print surely reads as codes, it's beads, however few. Of a ruler's numbers far fewer do. */
const CODES = 0.6;
const SURE = 2;
/** Of a ruler's numbers some are misread. */
const COUNTED = 0.8;
/** A line of beads that are hard to read, or among marked empty cells, is at least so full of the chart's. */
const BEAD_LINE = 0.3;
const MIN_BEADS = 4;
/** How far a ruler's band differs from empty cells at least. */
const BAND_APART = 24;
/** Print differs from its ground by more, and by twice as much as what empty cells show, such as a checked ground. */
const PRINT = 120;
/** Enough cells to judge many by. */
export const SAMPLE = 12;

/** A picture's cells, and what was read in them. */
export interface SeenCells {
  cells: readonly CellPatch[];
  codes: CellCodes;
  logits: CellLogits | null;
}

export type CellTest = (cell: number) => boolean;

/** What the print in cells and lines says. */
export interface PrintSigns {
  isIn: CellTest;
  /** It surely is a bead's code. */
  isCode: CellTest;
  /** So is most of a line's. */
  isCodes(line: readonly number[]): boolean;
}

/** `empty` are cells of the chart that hold no bead. */
export function printSigns({ cells, codes, logits }: SeenCells, empty: readonly number[]): PrintSigns {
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

/** Whether several beads stand in a line, each with a colour of its own: on bare paper codes are a list of the chart's beads. */
export function holdsColouredCodes(
  { cells }: SeenCells,
  line: readonly number[],
  print: PrintSigns,
): boolean {
  const ground = middleColour(line.filter((i) => !print.isIn(i)).map((i) => cellMedian(cells[i])));
  const beads = line.filter(
    (i) => print.isIn(i) && !(colourDistance(cellMedian(cells[i]), ground) < BAND_APART),
  );
  return beads.length >= MIN_BEADS && print.isCodes(line);
}

export function holdsBeads(line: readonly number[], isBead: CellTest, print: PrintSigns): boolean {
  const beads = line.filter(isBead).length;
  return (beads >= MIN_BEADS && beads >= BEAD_LINE * line.length) || print.isCodes(line);
}

/** A line with print at even distances, yet hardly any bead. */
export function isRuler(line: readonly number[], isBead: CellTest, print: PrintSigns): boolean {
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
export function bandTest(
  { cells, codes }: SeenCells,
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
export function paperTest(
  { cells, codes }: SeenCells,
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

/** So many of a list, evenly spread. */
export const spread = (list: readonly number[], count: number): readonly number[] =>
  list.length <= count
    ? list
    : Array.from({ length: count }, (_, i) => list[Math.floor((i * list.length) / count)]);

/** Tells whether a cell's code occurs several times among others, and in the cell's colour. */
export function beadTest({ cells, codes }: SeenCells, others: readonly number[]): CellTest {
  const cellsOf = cellsByCode(codes, others);
  return (cell) => {
    const code = codes[cell];
    if (!code) return false;
    const colour = cellMedian(cells[cell]);
    const isAlike = (other: number) => colourDistance(cellMedian(cells[other]), colour) < 40;
    return spread(cellsOf.get(codeKey(code)) ?? [], SAMPLE).filter(isAlike).length >= 3;
  };
}
