import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import type { Box } from '../../geometry/axis.ts';
import { paint, WHITE } from '../testing.ts';
import { growOverGround } from './own-ground.ts';

const CELL = 20;
const PAGE: Rgb = [232, 238, 254];
const FIGURE: Box = { X: [6, 15], Y: [7, 14] };
const cells = { pitch: CELL, origin: 0, count: 24 };

/** A figure in the middle of white ground that reaches so many cells beyond it, on a tinted page; perhaps with numbers there. */
const page = (margin: number, isNumbered: boolean) =>
  paint(24 * CELL, 24 * CELL, (x, y) => {
    const outside = Math.max(6 - x / CELL, x / CELL - 16, 7 - y / CELL, y / CELL - 15);
    if (outside > margin) return PAGE;
    const number = (Math.floor(x / CELL) * 7 + Math.floor(y / CELL) * 3) % 5;
    if (outside > 0) return isNumbered && x % CELL > 5 && x % CELL < 8 + 2 * number ? [40, 40, 40] : WHITE;
    return [200, 60, 60];
  });

test.each([
  [
    'a ruler’s numbers may be too tiny to be seen, but then empty cells inside look like the page',
    false,
    FIGURE,
  ],
  ['beads that look like the page have a code', true, { X: [5, 16], Y: [6, 15] }],
])('%s', (_, isPrinted, expected) => {
  const { rgb, ...size } = page(1, false);
  const isHole = (x: number, y: number) => x >= 6 * CELL && x < 10 * CELL && y >= 7 * CELL && y < 9 * CELL;
  const isCode = (x: number, y: number) =>
    isPrinted && x % CELL > 5 && x % CELL < 12 && y % CELL > 6 && y % CELL < 14;
  const holed = paint(size.w, size.h, (x, y) => {
    if (isHole(x, y)) return isCode(x, y) ? [40, 40, 40] : PAGE;
    return Array.from(rgb.subarray(3 * (y * size.w + x)).slice(0, 3)) as unknown as Rgb;
  });
  expect(growOverGround(holed, { X: cells, Y: cells }, FIGURE)).toEqual(expected);
});

test('ground of which every second block of five cells is tinted is a grid’s own, too', () => {
  const whole: Box = { X: [3, 18], Y: [4, 17] };
  const isIn = ({ X, Y }: Box, x: number, y: number) => x >= X[0] && x <= X[1] && y >= Y[0] && y <= Y[1];
  const chart = paint(24 * CELL, 24 * CELL, (x, y) => {
    const [column, row] = [Math.floor(x / CELL), Math.floor(y / CELL)];
    const isBead = isIn(FIGURE, column, row) && (column + row) % 4 > 0;
    if (isBead) return [200, 60, 60];
    const isTinted = (Math.floor((column - 3) / 5) + Math.floor((row - 4) / 5)) % 2 === 0;
    return isTinted && isIn(whole, column, row) ? PAGE : WHITE;
  });
  expect(growOverGround(chart, { X: cells, Y: cells }, FIGURE)).toEqual(whole);
});

test.each<[string, number, boolean, Box]>([
  ['ends with whole cells is a grid’s own: it has empty cells there', 3, false, { X: [3, 18], Y: [4, 17] }],
  ['ends within cells is a card that the chart lies on', 2.5, false, FIGURE],
  ['holds numbers is a ruler’s', 1, true, FIGURE],
])('lighter ground around a figure that %s', (_, margin, isNumbered, expected) => {
  expect(growOverGround(page(margin, isNumbered), { X: cells, Y: cells }, FIGURE)).toEqual(expected);
});
