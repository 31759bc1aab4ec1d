import { codeKey } from '../colour/codes.ts';
import { CELL, cellMedian } from '../colour/stats.ts';
import type { CellPatch } from '../image/types.ts';
import type { CellCodes } from './read.ts';

/** How many lines of cells on each side of a grid show a ruler's numbers instead of beads. */
export interface RulerLines {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** A ruler has one line of numbers, seldom two. */
const MAX_LINES = 2;
/** Fewer numbers could be anything. */
const MIN_NUMBERS = 3;
/** A few numbers look like codes that the chart has. */
const MAX_BEADS = 0.25;
/** Where empty cells inside the chart are marked too, print says nothing about a line. */
const MAX_MARKED = 0.05;
/** Enough cells to judge many by. */
const SAMPLE = 12;

/**
 * Finds rulers that the lattice took for the chart's outer cells: lines with print in them, yet hardly any bead that
 * also occurs elsewhere.
 */
export function findRulerLines(cells: readonly CellPatch[], codes: CellCodes, cols: number): RulerLines {
  const rows = codes.length / cols;
  const found: RulerLines = { left: 0, right: 0, top: 0, bottom: 0 };
  const ring = { left: MAX_LINES, right: MAX_LINES, top: MAX_LINES, bottom: MAX_LINES };
  const emptyInside = cellsInside(ring, cols, rows).filter((i) => !codes[i]);
  const sample = spread(emptyInside, 20 * SAMPLE);
  if (sample.filter((i) => hasPrint(cells[i])).length > MAX_MARKED * sample.length) return found;

  const isBead = beadTest(cells, codes);
  const isRuler = (line: number[]): boolean => {
    const printed = line.filter((i) => hasPrint(cells[i]));
    return printed.length >= MIN_NUMBERS && printed.filter(isBead).length <= MAX_BEADS * printed.length;
  };
  for (let round = 0; round < MAX_LINES; round++) {
    for (const side of ['left', 'right', 'top', 'bottom'] as const) {
      if (found[side] === round && isRuler(outerLine(side, found, cols, rows))) found[side]++;
    }
  }
  return found;
}

/** The cells that are left when lines are taken off, row by row. */
export function cellsInside({ left, right, top, bottom }: RulerLines, cols: number, rows: number): number[] {
  const inside: number[] = [];
  for (let row = top; row < rows - bottom; row++) {
    for (let column = left; column < cols - right; column++) inside.push(row * cols + column);
  }
  return inside;
}

/** The outermost line of a side of what is left. */
function outerLine(side: keyof RulerLines, off: RulerLines, cols: number, rows: number): number[] {
  const only: Record<keyof RulerLines, Partial<RulerLines>> = {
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

/** Tells whether a cell's code occurs several times in the chart, and in the cell's colour. */
function beadTest(cells: readonly CellPatch[], codes: CellCodes): (cell: number) => boolean {
  const cellsOf = new Map<string, number[]>();
  for (const [i, code] of codes.entries()) {
    if (!code) continue;
    const same = cellsOf.get(codeKey(code));
    if (same) same.push(i);
    else cellsOf.set(codeKey(code), [i]);
  }
  return (cell) => {
    const code = codes[cell];
    if (!code) return false;
    const colour = cellMedian(cells[cell]);
    const isAlike = (other: number) =>
      Math.hypot(...cellMedian(cells[other]).map((value, channel) => value - colour[channel])) < 40;
    return spread(cellsOf.get(codeKey(code)) ?? [], SAMPLE).filter(isAlike).length >= 3;
  };
}

/** Whether anything stands out in a cell's middle. */
function hasPrint(cell: CellPatch): boolean {
  const [red, green, blue] = cellMedian(cell);
  let marked = 0;
  for (let y = 6; y < CELL - 6; y++) {
    for (let i = (y * CELL + 6) * 3; i < (y * CELL + CELL - 6) * 3; i += 3) {
      if (Math.abs(cell[i] - red) + Math.abs(cell[i + 1] - green) + Math.abs(cell[i + 2] - blue) > 120)
        marked++;
    }
  }
  return marked >= 8;
}
