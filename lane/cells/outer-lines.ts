import { codeKey } from '../colour/codes.ts';
import { cellsByCode } from './buckets.ts';
import {
  bandTest,
  beadTest,
  holdsBeads,
  holdsColouredCodes,
  isRuler,
  type PrintSigns,
  paperTest,
  printSigns,
  SAMPLE,
  type SeenCells,
  spread,
} from './line-signs.ts';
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
/** Where empty cells inside the chart are marked too, print says nothing about a line. */
const MAX_MARKED = 0.25;
/** Pegs and crosses mark all empty cells, which are a good part of a line without many beads. */
const MARKED_LINE = 0.5;
export const SIDES = ['left', 'right', 'top', 'bottom'] as const;
/** Fewer beads may stand in a line like a key by chance. */
const MIN_NAMED = 4;

/** What outer lines are judged by. */
interface Judged extends SeenCells {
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
export function findForeignLines(seen: SeenCells, cols: number, doubtful: OuterLines): OuterLines {
  const { codes } = seen;
  const rows = codes.length / cols;
  const inner = cellsInside(deeper(doubtful, MAX_LINES), cols, rows);
  const empty = spread(
    inner.filter((i) => !codes[i]),
    20 * SAMPLE,
  );
  const print = printSigns(seen, empty);
  const judged = { ...seen, cols, rows, doubtful, inner, empty, print };
  const withBeads = takeInBeads(judged);
  const open = SIDES.filter((side) => withBeads[side] === doubtful[side]);
  return leaveOutKey(judged, leaveOutRulers(judged, leaveOutPaper(judged, withBeads, open), open));
}

/** Gives back to the chart the doubtful lines that hold beads, or its marked empty cells. */
function takeInBeads(judged: Judged): OuterLines {
  const { codes, logits, cols, rows, doubtful, inner, empty, print } = judged;
  const foreign = { ...doubtful };
  // Rulers on two sides would vouch for each other, so only the chart's inside counts here.
  const isInnerBead = beadTest(judged, inner);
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
      // Beyond an empty line a single code may be anything.
      else if (foreign[side] > 1 && holdsColouredCodes(judged, outside(2), print)) foreign[side] -= 2;
      else break;
    }
  }
  return foreign;
}

type Side = keyof OuterLines;

/** Takes off lines of bare paper where the chart's empty cells are marked, with what lies beyond them. */
function leaveOutPaper(judged: Judged, before: OuterLines, open: readonly Side[]): OuterLines {
  const { cols, rows, empty } = judged;
  const foreign = { ...before };
  const isPaper = paperTest(judged, empty);
  for (const side of open) {
    for (let depth = MAX_LINES; depth > 0 && foreign[side] === before[side]; depth--) {
      const off = before[side] + depth;
      if (isPaper(outerLine(side, { ...foreign, [side]: off - 1 }, cols, rows))) foreign[side] = off;
    }
  }
  return foreign;
}

/** Takes off a ruler's lines, as far as no bead lies outside them. */
function leaveOutRulers(judged: Judged, before: OuterLines, sides: readonly Side[]): OuterLines {
  const { cells, cols, rows, doubtful, empty, print } = judged;
  const foreign = { ...before };
  const areMarked = empty.filter(print.isIn).length > MAX_MARKED * empty.length;
  const isBead = beadTest(judged, cellsInside(doubtful, cols, rows));
  const isBand = bandTest(judged, empty, print);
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
