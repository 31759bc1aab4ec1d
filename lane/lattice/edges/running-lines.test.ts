import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import type { Box, Span } from '../../geometry/axis.ts';
import { paint } from '../testing.ts';
import { cutUnlined, growOverEmptyCells } from './running-lines.ts';

const CELL = 20;
const GRID: Box = { X: [2, 21], Y: [2, 17] };
const grey = (light: number): Rgb => [light, light, light];

/** An empty grid on a page of 24 × 20 cells that a screen's pixels beat across, under a ruler with lines of its own. */
const page = paint(24 * CELL, 20 * CELL, (x, y) => {
  const [column, row] = [Math.floor(x / CELL), Math.floor(y / CELL)];
  const paper = 200 + 5 * Math.sin(x / 2.7 + y / 9) + 5 * Math.sin(x / 11 - y / 3.1);
  const isRuler = row === 1 && column >= 2 && column < 22;
  if (isRuler && column % 5 === 1 && x % CELL > 6 && x % CELL < 14) return grey(paper - 60);
  const isInside = column >= 2 && column < 22 && row >= 2 && row < 18;
  return grey((isInside || isRuler) && (x % CELL === 0 || y % CELL === 0) ? paper - 12 : paper);
});

const cells = (count: number) => ({ pitch: CELL, origin: 0, count });
const LATTICE = { X: cells(24), Y: cells(20) };

test('a grid goes on over empty cells as far as its faint lines do, but not over a ruler', () => {
  const found: Box = { X: [8, 15], Y: [7, 13] };
  expect(growOverEmptyCells(page, LATTICE, found)).toEqual(GRID);
});

test('a watermark over some outer empty cells is no ruler', () => {
  const isMark = (x: number, y: number) => x > 19 * CELL && x < 23 * CELL && y > 8.3 * CELL && y < 8.7 * CELL;
  const sheet = paint(24 * CELL, 20 * CELL, (x, y) =>
    grey(isMark(x, y) ? 150 : x % CELL === 0 || y % CELL === 0 ? 200 : 255),
  );
  const everything: Box = { X: [0, 23], Y: [0, 19] };
  expect(growOverEmptyCells(sheet, LATTICE, { X: [4, 17], Y: [0, 19] })).toEqual(everything);
});

test('lines between empty cells may be fainter than the gaps between beads', () => {
  const figure: Box = { X: [4, 13], Y: [4, 11] };
  const chart = paint(18 * CELL, 16 * CELL, (x, y) => {
    const [column, row] = [Math.floor(x / CELL), Math.floor(y / CELL)];
    const isLine = x % CELL === 0 || y % CELL === 0;
    const isBead = column >= 4 && column <= 13 && row >= 4 && row <= 11;
    if (isBead) return grey(isLine ? 0 : x % CELL > 14 ? 60 : 100 + 9 * column);
    return grey(isLine ? 236 : 240);
  });
  const everything: Box = { X: [0, 17], Y: [0, 15] };
  expect(growOverEmptyCells(chart, { X: cells(18), Y: cells(16) }, figure)).toEqual(everything);
});

test('paper beside a grid is cut off where the lines between its empty cells end', () => {
  expect(cutUnlined(page, LATTICE, { X: [0, 23], Y: [2, 19] })).toEqual(GRID);
  expect(cutUnlined(page, LATTICE, GRID)).toBeNull();
});

test('nor beyond a row with few beads, where white lines are only seen between those', () => {
  const figure: Box = { X: [0, 17], Y: [0, 11] };
  const chart = paint(18 * CELL, 16 * CELL, (x, y) => {
    const isBead = y < 11 * CELL || (y < 12 * CELL && x >= 5 * CELL && x < 9 * CELL);
    return grey(isBead && x % CELL > 0 && y % CELL > 0 ? 120 : 255);
  });
  const lattice = { X: cells(18), Y: cells(16) };
  expect(cutUnlined(chart, lattice, { ...figure, Y: [0, 15] })).toEqual(figure);
});

test('the edge of a key beside bare paper is no line of the grid', () => {
  const chart = paint(18 * CELL, 16 * CELL, (x, y) => {
    const isKey = x >= 12 * CELL && y >= 10 * CELL;
    const isLine = x >= 2 * CELL && x <= 12 * CELL && y <= 12 * CELL && (x % CELL === 0 || y % CELL === 0);
    return grey(isKey ? 60 : isLine ? 150 : 255);
  });
  const grid: Box = { X: [2, 11], Y: [0, 11] };
  expect(growOverEmptyCells(chart, { X: cells(18), Y: cells(16) }, grid)).toEqual(grid);
});

test('a ruler in bands of ten cells has no lines between them', () => {
  const chart = paint(18 * CELL, 44 * CELL, (x, y) => {
    if (x >= CELL && x < 2 * CELL) return grey(Math.floor((y / CELL - 2) / 10) % 2 ? 238 : 204);
    return grey(x >= 2 * CELL && (x % CELL === 0 || y % CELL === 0) ? 150 : 255);
  });
  const grid: Box = { X: [2, 17], Y: [0, 43] };
  expect(growOverEmptyCells(chart, { X: cells(18), Y: cells(44) }, grid)).toEqual(grid);
});

test('on a photographed screen a frame ends the grid whose other lines are lost in moiré', () => {
  const grid: Box = { X: [4, 19], Y: [4, 15] };
  const chart = paint(24 * CELL, 20 * CELL, (x, y) => {
    const moire = 12 * Math.sin(x / 1.9 + y / 7) + 8 * Math.sin(x / 6 - y / 2.1);
    const isBorder = (at: number, across: number, [from, to]: Span, [first, last]: Span) =>
      (at === from * CELL || at === (to + 1) * CELL) && across >= first * CELL && across <= (last + 1) * CELL;
    const isFrame = isBorder(x, y, grid.X, grid.Y) || isBorder(y, x, grid.Y, grid.X);
    return grey((isFrame ? 90 : 200) + moire);
  });
  const found: Box = { X: [5, 18], Y: [5, 14] };
  const everything: Box = { X: [0, 23], Y: [0, 19] };
  expect(growOverEmptyCells(chart, LATTICE, found, everything)).toEqual(grid);
  expect(growOverEmptyCells(chart, LATTICE, grid, everything)).toEqual(grid);
  expect(growOverEmptyCells(chart, LATTICE, found, { ...everything, X: [5, 23] })).toEqual({
    ...grid,
    X: [5, 19],
  });
});

test('cells drawn as tiles go on like lined ones, also where they were found a little beside their gaps', () => {
  const [tile, gap] = [40, 8];
  const isGap = (at: number) => at % tile < gap / 2 || at % tile >= tile - gap / 2;
  const chart = paint(12 * tile, 10 * tile, (x, y) => grey(isGap(x) || isGap(y) ? 255 : 238));
  const beside = (count: number) => ({ pitch: tile, origin: 4, count });
  const found: Box = { X: [3, 8], Y: [3, 6] };
  const everything: Box = { X: [0, 10], Y: [0, 8] };
  const grow = (onScreen: Box | null) =>
    growOverEmptyCells(chart, { X: beside(11), Y: beside(9) }, found, onScreen);
  expect(grow(null)).toEqual(everything);
  // A photographed screen's moiré looks the same.
  expect(grow(everything)).toEqual(found);
});
