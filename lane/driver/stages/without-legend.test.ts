/*
 * Checks that rows below an empty one are cut off only where the paper between is bare. Both cases
 * share the same codes and differ just in how far down the lines are painted.
 */
import { expect, test } from 'vitest';
import { testContext } from '../../core/testing.ts';
import { paint, WHITE } from '../../lattice/testing.ts';
import type { RecognitionRun } from '../state.ts';
import { withoutLegend } from './without-legend.ts';

const CELL = 20;
const [COLUMNS, ROWS] = [16, 24];

test.each([
  ['beads beyond an empty row with lines between its cells stay', true, ROWS],
  ['a legend under bare paper goes', false, 20],
])('%s', (_, hasLines, rows) => {
  // Row 20 is the gap whose paper decides: lined down to row 24 all 24 rows stay, lined down to
  // row 20 only 20 do.
  const lineEnd = hasLines ? ROWS : 20;
  const picture = paint(COLUMNS * CELL, ROWS * CELL, (x, y) =>
    y < lineEnd * CELL && (x % CELL === 0 || y % CELL === 0) ? [170, 170, 170] : WHITE,
  );
  const loc = { originX: 0, originY: 0, pitchX: CELL, pitchY: CELL, cols: COLUMNS, rows: ROWS };
  const codes = Array.from({ length: COLUMNS * ROWS }, (_, i) => {
    const [column, row] = [i % COLUMNS, Math.floor(i / COLUMNS)];
    if (row < 20) return ['A1', 'B2', 'C3'][column % 3];
    // Rows 21 to 23 hold two codes each, like a small legend.
    return row > 20 && column < 2 ? ['A1', 'B2', 'C3'][row - 21] : null;
  });
  const run = { picture, grid: { loc } } as unknown as RecognitionRun;
  expect(withoutLegend(testContext(), run, { codes, rows: ROWS, chips: null }).rows).toBe(rows);
});
