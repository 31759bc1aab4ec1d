/*
 * Draws a synthetic page and checks when the lattice measured between its two rulers replaces the
 * one passed in. Each case shifts or shrinks the true lattice, so the drawn constants double as
 * the expected answer.
 */
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { latticeBetweenRulers } from './ruler-bands.ts';

const CELL = 20;
const [COLS, ROWS, LEFT, TOP] = [24, 18, 50, 60];

/** A white page with a framed grid between two bluish rulers, which have a cell more at either end. */
function page(columnsBelow = COLS) {
  const [w, h] = [600, 480];
  const rgb = new Uint8Array(w * h * 3).fill(255);
  const fill = (x0: number, y0: number, x1: number, y1: number, colour: readonly number[]) => {
    for (let y = y0; y < y1; y++) for (let x = x0; x < x1; x++) rgb.set(colour, (y * w + x) * 3);
  };
  const ruler = (top: number, columns: number) => {
    // Blue exceeds red by 40, enough to count as bluish, and brightness near 219 lies between the
    // limits for light ground and for paper.
    fill(LEFT - CELL, top, LEFT + (columns + 1) * CELL, top + CELL, [205, 220, 245]);
    // One separator more than cells: 24 columns give 26 cells and 27 lines, from x = 30 to 550.
    for (let i = -1; i <= columns + 1; i++)
      fill(LEFT + i * CELL, top, LEFT + i * CELL + 1, top + CELL, [60, 60, 60]);
  };
  const bottom = TOP + ROWS * CELL;
  ruler(TOP - CELL, COLS);
  // Starts a row lower because the closing line takes row 420 itself.
  ruler(bottom + 1, columnsBelow);
  // The lines that close the grid are as long as its rulers.
  fill(LEFT - CELL, TOP, LEFT + (COLS + 1) * CELL, TOP + 1, [0, 0, 0]);
  fill(LEFT - CELL, bottom, LEFT + (columnsBelow + 1) * CELL, bottom + 1, [0, 0, 0]);
  return { rgb, w, h };
}

const GRID = { originX: LEFT, originY: TOP, cols: COLS, rows: ROWS, pitchX: CELL, pitchY: CELL };

// A shift of 8 is 0.4 of a cell, past the quarter that triggers a correction. With 19 columns, the
// measured 24 differ by five and are refused despite the same shift.
test.each([
  ['a lattice that cuts through the columns is moved', { originX: LEFT + 8 }, {}, COLS],
  ['one in its place is left alone', {}, {}, null],
  ['but told when all that is measured is wanted', {}, { adoptAll: true }, COLS],
  ['one more than four columns off isn’t the rulers’', { originX: LEFT + 8, cols: COLS - 5 }, {}, null],
])('between tinted rulers, %s', (_, change, options, cols) => {
  const found = latticeBetweenRulers(testContext(), page(), { ...GRID, ...change }, options);
  if (cols === null) return expect(found).toBeNull();
  // A precision of -0.5 allows about 1.58 pixels either way (half of 10 to the power 0.5).
  const near = { originX: expect.closeTo(LEFT, -0.5), originY: expect.closeTo(TOP, -0.5) };
  expect(found).toMatchObject({ ...near, cols, rows: ROWS });
});

test('rulers of different lengths prove nothing', () => {
  // Left ends and pitch still agree; only the counts, 24 against 23, differ, and `adoptAll`
  // doesn't override that.
  expect(latticeBetweenRulers(testContext(), page(COLS - 1), GRID, { adoptAll: true })).toBeNull();
});
