import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import type { Box } from '../../geometry/axis.ts';
import { paint, WHITE } from '../testing.ts';
import { findLinedBox, isCutOff } from './lined-box.ts';

const CELL = 20;
const cells = (count: number) => ({ pitch: CELL, origin: 0, count });
const INK: Rgb = [30, 30, 30];
const GREY: Rgb = [190, 190, 190];
const GRID: Box = { X: [3, 18], Y: [4, 15] };

/** A grid, empty but for a few beads, with lines of text above and below it on a page of 22 × 24 cells. */
const page = (line: Rgb) =>
  paint(22 * CELL, 24 * CELL, (x, y) => {
    const [column, row] = [Math.floor(x / CELL), Math.floor(y / CELL)];
    const [u, v] = [x % CELL, y % CELL];
    const isInside = (cell: number, [first, last]: [number, number]) => cell >= first && cell <= last;
    if (!isInside(column, GRID.X) || !isInside(row, GRID.Y)) {
      return row % 4 === 2 && v > 6 && v < 14 && (x * 7) % 31 < 9 ? INK : WHITE;
    }
    if (u === 0 || v === 0) return line;
    return (column * row) % 5 === 1 ? [220, 60, 60] : WHITE;
  });

test('a grid ends where its printed lines end, not where the text around it does', () => {
  const lattice = { X: cells(22), Y: cells(24) };
  const everything: Box = { X: [0, 21], Y: [0, 23] };
  expect(findLinedBox(page(GREY), lattice, everything)).toEqual(GRID);
  expect(findLinedBox(page(WHITE), lattice, everything)).toBeNull();
});

test('unlined paper before a key whose chips lie at the pitch of the grid is none of its rows', () => {
  const chart = paint(22 * CELL, 24 * CELL, (x, y) => {
    const [column, row] = [Math.floor(x / CELL), Math.floor(y / CELL)];
    const isInside = column >= 3 && column <= 18;
    const isGrid = isInside && row >= 4 && row <= 15;
    const isKey = isInside && row >= 17 && row <= 20;
    if ((isGrid || isKey) && (x % CELL === 0 || y % CELL === 0)) return GREY;
    return isKey ? [220, 60, 60] : WHITE;
  });
  const lattice = { X: cells(22), Y: cells(24) };
  expect(findLinedBox(chart, lattice, { X: [3, 18], Y: [4, 16] })).toEqual(GRID);
});

test('lines that vanish on the paper around a grid full of beads don’t tell where it ends', () => {
  const full = (line: Rgb) =>
    paint(22 * CELL, 24 * CELL, (x, y) => {
      const [column, row] = [x / CELL, y / CELL];
      if (column < 3 || column >= 19 || row < 4 || row >= 16) return WHITE;
      if (x % CELL === 0 || y % CELL === 0) return line;
      return (Math.floor(column) * Math.floor(row)) % 5 === 1 ? [220, 60, 60] : [90, 130, 200];
    });
  const lattice = { X: cells(22), Y: cells(24) };
  const withPaper: Box = { X: [1, 20], Y: [2, 17] };
  expect(findLinedBox(full([30, 30, 30]), lattice, withPaper)).toEqual(GRID);
  expect(findLinedBox(full(WHITE), lattice, withPaper)).toBeNull();
});

test.each([
  ['stops well inside the part that was judged', 120, false],
  ['stops shortly before the part ends', 146, true],
])('a box that %s may go on: %3$s', (_, last, goesOn) => {
  const axis = (count: number) => ({ pitch: 14, origin: 3, count });
  const whole = { X: axis(116), Y: axis(213) };
  const part = { X: axis(116), Y: axis(160) };
  expect(isCutOff(whole, part, { X: [3, 112], Y: [3, last] })).toBe(goesOn);
});
