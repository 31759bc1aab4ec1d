/*
 * Builds runs by hand, fills in only the grid and legend fields that matter, and checks what
 * `assembleResult` makes of them: where a straightened lattice ends up, and when the answer is
 * doubted.
 */
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { toTaken } from '../image/straighten.ts';
import { assembleResult } from './assemble.ts';
import { createRun, type RunPicture } from './state.ts';

const runOn = (picture: RunPicture) =>
  createRun({ t0: 0, sessions: {} as never, marks: {}, picture, given: null, keepsOrigins: false });

test('the lattice of a slanted photograph is answered where it lies on the picture as taken', () => {
  const size = { w: 1000, h: 1000 };
  const at = toTaken({ upright: { slope: 0.1, spread: 0 }, level: { slope: 0, spread: 0 } }, size);
  const picture = { ...size, scale: 1, taken: { ...size, at } } as RunPicture;
  const run = runOn(picture);
  // The corners shift by their own height: the top edge at 100 is 400 above the middle, so 40
  // further left (60), the bottom edge at 300 only 20 (80).
  run.grid.loc = { originX: 100, originY: 100, pitchX: 20, pitchY: 20, cols: 10, rows: 10 };
  run.grid.rows = 10;
  // Its middle lies 300 pixels above the picture's, so a tenth of that further left.
  expect(assembleResult(testContext(), run)).toMatchObject({
    originX: 70,
    originY: 100,
    pitchX: 20,
    corners: [
      [60, 100],
      [260, 100],
      [280, 300],
      [80, 300],
    ],
  });
});

test.each([
  [40, false],
  [44, true],
])('a grid with 40 beads of a colour is doubted if its key says %i: %s', (quantity, isDoubted) => {
  const run = runOn({ w: 100, h: 100, scale: 1, taken: null } as RunPicture);
  run.grid.codes = Array(40).fill('H7');
  run.legend.declared = { H7: quantity };
  // `isMiscounted` weighs only codes in `printed`, so the declared quantity alone would not count.
  run.legend.printed.add('H7');
  expect(assembleResult(testContext(), run)).toMatchObject({ lowConfidence: isDoubted });
});
