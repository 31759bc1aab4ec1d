/*
 * Checks that `changesSince` reports in-place edits against an earlier snapshot, and leaves out
 * what stayed equal, such as C3's null.
 */
import { expect, test } from 'vitest';
import { changesSince, takeSnapshot } from './changes.ts';
import type { RecognitionRun } from './state.ts';

test('a diagnosis names the cells and quantities that a stage changed in place', () => {
  const run = {
    grid: { codes: ['A1', null, 'B2', 'B2'], loc: { cols: 2 } },
    legend: { declared: { A1: 1, C3: null } },
  } as unknown as RecognitionRun;
  // The snapshot copies the codes, so the edits below don't reach it.
  const before = takeSnapshot(run);
  run.grid.codes[1] = 'A1';
  run.grid.codes[2] = null;
  run.legend.declared = { A1: 2, C3: null, B2: 1 };
  expect(changesSince(before, run)).toEqual([
    'cell 1,0: empty → A1',
    'cell 0,1: B2 → empty',
    'legend A1: 1 → 2',
    'legend B2: none → 1',
  ]);
});
