import { expect, test } from 'vitest';
import type { Box } from '../../geometry/axis.ts';
import { paint, WHITE } from '../testing.ts';
import { cutHeadings } from './headings.ts';

const CELL = 20;
const cells = { pitch: CELL, origin: 0, count: 24 };
const EVERYTHING: Box = { X: [3, 20], Y: [3, 20] };

/** A grid from column 3 to 20 without the upright lines told; its level ones begin at a place across. */
const sheet = (missing: readonly number[], from: number) =>
  paint(24 * CELL, 24 * CELL, (x, y) => {
    const isInside = x >= from && x <= 21 * CELL && y >= 3 * CELL && y <= 21 * CELL;
    const isUpright = x % CELL === 0 && x >= 3 * CELL && !missing.includes(x / CELL);
    return isInside && (isUpright || y % CELL === 0) ? [215, 215, 215] : WHITE;
  });

test.each([
  ['a heading that is two cells wide goes', sheet([4], 3 * CELL), 5],
  ['so does one that begins beside a cell', sheet([3], 2.6 * CELL), 4],
  ['a grid without a border on its outside stays', sheet([3], 3 * CELL), 3],
  ['so does one with all its lines', sheet([], 3 * CELL), 3],
])('%s', (_, picture, first) => {
  expect(cutHeadings(picture, { X: cells, Y: cells }, EVERYTHING)).toEqual({ ...EVERYTHING, X: [first, 20] });
});
