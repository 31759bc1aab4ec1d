import { expect, test } from 'vitest';
import type { Box } from '../../geometry/axis.ts';
import { paint, WHITE } from '../testing.ts';
import { growOverMarks } from './marked-cells.ts';

const CELL = 20;
const cells = { pitch: CELL, origin: 0, count: 16 };
const FIGURE: Box = { X: [4, 11], Y: [5, 10] };

/** A figure on a page that shows something in each cell up to two from its edge. */
const page = (isMark: (u: number, v: number, cell: number) => boolean) =>
  paint(16 * CELL, 16 * CELL, (x, y) => {
    const [column, row] = [Math.floor(x / CELL), Math.floor(y / CELL)];
    if (column >= 4 && column <= 11 && row >= 5 && row <= 10) return [200, 60, 60];
    const isOutside = Math.min(column, row, 15 - column, 15 - row) < 2;
    return !isOutside && isMark(x % CELL, y % CELL, column + row) ? [170, 170, 170] : WHITE;
  });

test.each<[string, (u: number, v: number, cell: number) => boolean, Box]>([
  ['dots are a grid’s empty ones', (u, v) => Math.hypot(u - 10, v - 10) < 3, { X: [2, 13], Y: [2, 13] }],
  [
    'crosses where lines would meet are, too',
    (u, v) => Math.min(u, 19 - u) + Math.min(v, 19 - v) < 3,
    { X: [2, 13], Y: [2, 13] },
  ],
  ['numbers are a ruler’s', (u, v, cell) => v > 6 && v < 14 && u > 4 && (u * cell) % 7 < 3 && u < 16, FIGURE],
  ['checks are the page’s', (u, v) => u < 10 === v < 10, FIGURE],
  ['nothing in them may be anything', () => false, FIGURE],
])('cells beside a figure with %s', (_, isMark, expected) => {
  expect(growOverMarks(page(isMark), { X: cells, Y: cells }, FIGURE)).toEqual(expected);
});
