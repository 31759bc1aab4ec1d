import { codeKey } from '../colour/codes.ts';
import type { EngineContext } from '../core/context.ts';
import { sum } from '../math/numeric.ts';
import type { CellCodes } from './cell-codes.ts';

/** A legend has at most this many rows. */
const MAX_LEGEND_ROWS = 24;

/** A legend's block may reach over two cells. */
const MAX_REPEATS = 2;
/** The lattice may have caught only part of a legend, which names all of the pattern's codes. */
const MIN_NAMED = 0.5;

/** The grid that a run works on from its cell read to its answer. */
export interface TrimmedGrid {
  codes: CellCodes;
  rows: number;
  /** Rows cut off the bottom. */
  trimmed: number;
  /** Cells with a code, counted only when rows were cut. */
  filled?: number;
}

/** A key so long names a chart's codes; the rest of them may be misread. */
const WHOLE_KEY = 0.7;

/** Whether a key of chips beneath a grid names its codes, so that it holds no legend. */
export const isNamedBeneath = (chips: { chipCount: number } | null, codes: CellCodes): boolean =>
  chips !== null && chips.chipCount >= WHOLE_KEY * countCodes(codes);

/** Cuts off a legend that the lattice ran on into. Without one the very list of codes comes back. */
export function trimLegend(
  { host }: EngineContext,
  codes: CellCodes,
  cols: number,
  rows: number,
): TrimmedGrid {
  let count = rows;
  if (!Number.isInteger(rows) || rows < 0) {
    host.log(`[TRIMLEGEND-GUARD] ${rows} rows, ${cols} columns, ${codes.length} cells`);
    count = Number.isFinite(rows) ? Math.max(1, Math.round(rows)) : 0;
  }
  const cut = legendGap(codes, cols, count);
  if (cut === null) return { codes, rows: count, trimmed: 0 };
  const kept = codes.slice(0, cut * cols);
  return { codes: kept, rows: cut, trimmed: count - cut, filled: kept.filter(Boolean).length };
}

/**
 * The empty row between a pattern and a legend below it, or null. A gap inside a picture looks much the same, so only
 * a single empty row in the lower half counts, and only when what would go with it is small and, like a legend, hardly
 * names a code twice, yet many of the pattern's.
 */
function legendGap(codes: CellCodes, cols: number, rows: number): number | null {
  const filled = Array.from(
    { length: rows },
    (_, row) => codes.slice(row * cols, (row + 1) * cols).filter(Boolean).length,
  );
  const first = Math.max(8, Math.floor(rows / 2), rows - 1 - MAX_LEGEND_ROWS);
  for (let row = first; row < rows - 1; row++) {
    if (filled[row] || !filled[row - 1] || !filled[row + 1]) continue;
    const below = filled.slice(row);
    const above = sum(filled.slice(0, row));
    if (below.filter(Boolean).length < 2 || sum(below) > Math.max(60, 0.03 * above)) continue;
    const named = countCodes(codes.slice(row * cols, rows * cols));
    const used = countCodes(codes.slice(0, row * cols));
    if (named * MAX_REPEATS >= sum(below) && named >= MIN_NAMED * used) return row;
  }
  return null;
}

const countCodes = (codes: CellCodes): number =>
  new Set(codes.flatMap((code) => (code ? [codeKey(code)] : []))).size;
