import type { Span } from '../geometry/axis.ts';

/** What a cell shows to whoever looks for a number in it. */
export interface CellPrint {
  /** What it says for each last digit, as logarithms. */
  digits: Float32Array;
  /** How surely it holds no code: single digits look like none, two of them seldom do. */
  blank: number;
}

export interface Count {
  /** The outermost cells that are counted; where numbers stand apart, there may be less of them at the end. */
  ends: Span;
  /** In every how many cells a number stands, but for the first one. */
  step: number;
  /** How much better each end fits than any other, as a logarithm. */
  lead: [first: number, last: number];
}

/** Most rulers number every cell, others every fifth or tenth. */
const STEPS = [1, 5, 10];
/** From what sum on cells are surely counted; a few numbers with nothing between them are as telling as many. */
const COUNTED = 7;
const COUNTED_SPARSE = 3.5;
/** What a cell says on average for a ruler that is only just read. */
const TYPICAL = 0.7;
/** Numbers begin near the first line: an 11 looks like a 1. What is lost with each cell further away. */
const NEAR = 5;
const AWAY = 0.5;
/** Where lines end, numbers most often do, too. */
const AT_END = 1.2;
/** What two digits that surely look like a code say for a number, and what is lost where they don't. */
const SOLID = 2;
const BLANK = 0.1;

/** How a line's cells are counted, up or down; null when they aren't. `lines` are the grid's outermost ones as found. */
export function countCells(cells: readonly CellPrint[], lines: Span): Count | null {
  const last = cells.length - 1;
  const up = countUp(cells, lines);
  const down = countUp([...cells].reverse(), [last - lines[1], last - lines[0]]);
  if (!down || (up && up.sum >= down.sum)) return up;
  const { ends, lead, step } = down;
  return { ends: [last - ends[1], last - ends[0]], lead: [lead[1], lead[0]], step };
}

function countUp(cells: readonly CellPrint[], lines: Span): (Count & { sum: number }) | null {
  for (const step of STEPS) {
    const says = step === 1 ? roughly : amongBlanks(step);
    const { sum, ends } = bestCount(cells, null, says);
    if (sum < (step === 1 ? COUNTED : COUNTED_SPARSE)) continue;
    const typical = sum / (ends[1] - ends[0] + 1) + TYPICAL / 2;
    return { ...bestCount(cells, lines, step === 1 ? closely(typical) : says), step, sum };
  }
  return null;
}

/** What a cell says for having a number. */
type Says = (cell: CellPrint, number: number) => number;

const roughly: Says = ({ digits }, number) => digits[number % 10] - TYPICAL / 2;

/** Numbers that are read well go on being read well up to the last one; a single digit that isn't read says nothing. */
const closely =
  (typical: number): Says =>
  ({ digits, blank }, number) => {
    const solid = 1 - 2 * blank;
    const fits = typical * (digits[number % 10] - typical / 2);
    if (number < 10) return Math.max(0, fits) - Math.max(0, solid);
    return fits + (solid > 0 ? SOLID : BLANK) * solid;
  };

const amongBlanks =
  (step: number): Says =>
  ({ digits, blank }, number) =>
    number === 1 || number % step === 0
      ? digits[number % 10] + Math.max(-1.5, Math.log(1 - blank)) / 2
      : Math.max(-3, Math.log(blank)) / 4;

/** The cells that most speaks for being counted from 1 up. */
function bestCount(cells: readonly CellPrint[], lines: Span | null, says: Says) {
  const firsts = new Float32Array(cells.length).fill(Number.NEGATIVE_INFINITY);
  const lasts = firsts.slice();
  let ends: Span = [0, 0];
  let most = Number.NEGATIVE_INFINITY;
  for (let first = 0; first < cells.length; first++) {
    let sum = lines ? Math.max(0, NEAR - AWAY * Math.abs(first - lines[0])) : 0;
    for (let last = first; last < cells.length; last++) {
      sum += says(cells[last], last - first + 1);
      const fit = sum + (last === lines?.[1] ? AT_END : 0);
      firsts[first] = Math.max(firsts[first], fit);
      lasts[last] = Math.max(lasts[last], fit);
      if (fit > most) [most, ends] = [fit, [first, last]];
    }
  }
  const leadOf = (fits: Float32Array, end: number) => most - Math.max(...fits.filter((_, i) => i !== end));
  const lead: Count['lead'] = [leadOf(firsts, ends[0]), leadOf(lasts, ends[1])];
  return { sum: most, ends, lead };
}
