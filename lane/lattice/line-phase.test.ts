import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { movedOntoLines } from './line-phase.ts';
import { paint, WHITE } from './testing.ts';

const CELL = 30;

/** A figure in the middle of 16 × 16 cells, each bead drawn in its own way. */
const chart = (hasLines: boolean, isBead: (u: number, v: number) => boolean) =>
  paint(16 * CELL, 16 * CELL, (x, y): Rgb => {
    if (hasLines && (x % CELL === 0 || y % CELL === 0)) return [190, 190, 190];
    const isInside = [x, y].every((at) => at >= 3 * CELL && at < 13 * CELL);
    return isInside && isBead(x % CELL, y % CELL) ? [200, 40, 60] : WHITE;
  });

test.each([
  ['the lower end of a bead’s colour is no line', chart(true, (_, v) => v < 12), 0],
  [
    'nor is the outline of a round bead',
    chart(false, (u, v) => Math.abs(Math.hypot(u - 15, v - 15) - 13) < 1),
    12,
  ],
  [
    'nor are the lower strokes of a code’s characters',
    chart(false, (u, v) => v === 22 && u >= 3 && u < 28 && u % 11 !== 9 && u % 11 !== 10),
    12,
  ],
])('%s', (_, picture, expected) => {
  const cells = { pitch: CELL, origin: 0, count: 16 };
  const { X, Y } = movedOntoLines(picture, { X: cells, Y: { ...cells, origin: 12 } });
  expect(X[1]).toBe(0);
  expect(Math.abs(((Y[1] + CELL / 2) % CELL) - CELL / 2 - expected)).toBeLessThan(1.5);
});

test('lines of other things on the page, all at other places, don’t hide those of the grid', () => {
  const page = paint(16 * CELL, 21 * CELL, (x, y): Rgb => {
    const isLine = y < 16 * CELL ? x % CELL === 0 || y % CELL === 0 : y % 13 === 0;
    return isLine ? [190, 190, 190] : WHITE;
  });
  const cells = { pitch: CELL, origin: 0, count: 16 };
  const { Y } = movedOntoLines(page, { X: cells, Y: { ...cells, origin: 12, count: 21 } });
  expect(Y[1] % CELL).toBeCloseTo(0.5, 0);
});
