import type { ChipRow, ChipStrip } from './find-strip.ts';

/** Rows whose middles lie nearer to each other, in pixels, are one row. */
const SAME_ROW = 12;

/** All rows of chips of two searches; of a row that both found, the one with more chips. */
export function mergeStripRows(first: ChipStrip | null, second: ChipStrip | null): ChipStrip | null {
  if (!first || !second) return first ?? second;
  const middle = ({ by0, by1 }: ChipRow) => (by0 + by1) / 2;
  const rows = [...first.rows];
  for (const row of second.rows) {
    const same = rows.findIndex((other) => Math.abs(middle(other) - middle(row)) < SAME_ROW);
    if (same < 0) rows.push(row);
    else if (row.chips.length > rows[same].chips.length) rows[same] = row;
  }
  rows.sort((a, b) => a.by0 - b.by0);
  return { ...first, rows, chipCount: rows.reduce((sum, { chips }) => sum + chips.length, 0) };
}
