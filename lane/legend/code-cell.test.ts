/*
 * Checks at which size and place ink lands in a model cell. Masks go straight through `renderCell`
 * and `digitCell`, and painted pages go through `legendCodeCell`, which has to find the code
 * first. `inkOf` reduces each result to its limits and a count, so one stray pixel fails a case.
 */
import { expect, test } from 'vitest';
import { CELL } from '../cells/patch.ts';
import { testContext } from '../core/testing.ts';
import { whiteCell } from '../glyph/glyph-cell.ts';
import type { CellPatch } from '../image/types.ts';
import { legendCodeCell } from './code-cell.ts';
import { digitCell, renderCell } from './render-cell.ts';

/** First and last column and row with ink, and how many pixels are inked. */
function inkOf(cell: CellPatch) {
  // Ink means 0 in a pixel's first value, so grey doesn't count. Without ink the four limits are
  // infinite, and just the count is of use.
  const inked = Array.from({ length: CELL * CELL }, (_, i) => i).filter((i) => cell[i * 3] === 0);
  const columns = inked.map((i) => i % CELL);
  const rows = inked.map((i) => Math.floor(i / CELL));
  return [Math.min(...columns), Math.max(...columns), Math.min(...rows), Math.max(...rows), inked.length];
}

// 56 × 20 is halved to 28 × 10, which makes 280 pixels. The glyphs start at 5, 7 in their source,
// so a lost offset would show.
test.each([
  ['small glyphs keep their size in their frame’s corner', 10, 12, [6, 15, 4, 15, 120]],
  ['tiny ones too', 4, 5, [10, 13, 8, 12, 20]],
  ['one that just fits fills its frame', 28, 24, [2, 29, 4, 27, 672]],
  ['larger ones shrink', 56, 20, [2, 29, 11, 20, 280]],
])('%s', (_, w, h, ink) => {
  const cell = whiteCell();
  renderCell(cell, (x, y) => x >= 5 && x < 5 + w && y >= 7 && y < 7 + h, 5, 7, w, h);
  expect(inkOf(cell)).toEqual(ink);
});

// Halving turns 2 × 2 pixels into one. Most squares have ink in one of four; the first has three
// with the extra pair, and it alone turns black.
test('where a shrunken glyph covers a quarter of a pixel, it stays white', () => {
  const cell = whiteCell();
  renderCell(cell, (x, y) => (x % 2 === 0 && y % 2 === 0) || (x < 2 && y === 1), 0, 0, 56, 20);
  expect(inkOf(cell)[4]).toBe(1);
});

// The box is 4 × 6, and three times that is 12 × 18 = 216 pixels.
test('digits are enlarged, three times at most', () => {
  const mask = { ink: new Uint8Array(100).fill(1), w: 10, h: 10 };
  expect(inkOf(digitCell(mask, { x0: 2, x1: 5, y0: 1, y1: 6 }))).toEqual([10, 21, 7, 24, 216]);
});

/** A page with one block of 60 × 40 pixels from 10, 10 on, painted by `colourAt` in block coordinates. */
function page(colourAt: (x: number, y: number) => readonly number[]) {
  const rgb = new Uint8Array(80 * 60 * 3).fill(255);
  for (let y = 0; y < 40; y++)
    for (let x = 0; x < 60; x++) rgb.set(colourAt(x, y), ((y + 10) * 80 + x + 10) * 3);
  return { rgb, w: 80, h: 60 };
}

const BLUE = [20, 60, 160] as const;
const WHITE = [255, 255, 255];
/** Two strokes in white, as of an "H1". */
const isCode = (x: number, y: number) => y >= 12 && y < 28 && ((x >= 20 && x < 25) || (x >= 32 && x < 36));
const block = { x0: 10, x1: 69, y0: 10, y1: 49, cc: BLUE };

// The strokes are 5 and 4 wide and 16 high, so 144 pixels are the code alone, at its own size.
test.each([
  ['alone', () => null],
  [
    'with a bright ring around the block',
    (x: number, y: number) => (x === 0 || y === 0 || x === 59 || y === 39 ? [230, 235, 245] : null),
  ],
  [
    'with specks',
    (x: number, y: number) => ((x === 8 && y === 8) || (x > 45 && x < 49 && y > 20 && y < 24) ? WHITE : null),
  ],
  [
    'with the next block’s print in reach',
    (x: number, y: number) => (y > 33 ? (x % 9 < 5 ? [0, 0, 0] : WHITE) : null),
  ],
])('a code is cut out the same %s', (_, extra) => {
  const image = page((x, y) => (isCode(x, y) ? WHITE : (extra(x, y) ?? BLUE)));
  expect(inkOf(legendCodeCell(testContext(), image, block))).toEqual([4, 19, 4, 19, 144]);
});

// The box runs to column 99 and row 69 of an 80 × 60 picture. It also takes in white paper from
// column 70 and row 50 on, which must not pass for print either.
test('a block that reaches beyond the picture gives no ink from there', () => {
  const image = page(() => BLUE);
  const beyond = { x0: 40, x1: 99, y0: 30, y1: 69, cc: BLUE };
  expect(inkOf(legendCodeCell(testContext(), image, beyond)).at(-1)).toBe(0);
});
