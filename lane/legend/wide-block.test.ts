/*
 * Draws small synthetic blocks and checks how they are cut into code and quantity. The first cases
 * vary what the digits stand on, while the same three glyphs must come out; the others check the
 * code's cell and a block without room for a quantity.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { testContext } from '../core/testing.ts';
import { readWideBlock } from './wide-block.ts';

/**
 * The height sets the cut: round(1.6 * 20) = 32, so columns 0 to 31 are the code's.
 */
const W = 120;
const H = 20;
const BLUE: Rgb = [30, 60, 150];
const WHITE: Rgb = [255, 255, 255];
const BLACK: Rgb = [0, 0, 0];

/** A stroke and a dot for a code at the left, and three digits from column 60 on. */
const isCode = (x: number, y: number) =>
  (y >= 4 && y < 16 && x >= 5 && x < 9) || (y >= 8 && y < 12 && x >= 14 && x < 18);
/**
 * Digits fill columns 60–65, 72–77 and 84–89, with gaps that keep their spans apart.
 */
const isDigit = (x: number, y: number) => y >= 5 && y < 15 && x >= 60 && x < 90 && (x - 60) % 12 < 6;

function read(colourAt: (x: number, y: number) => Rgb) {
  const rgb = new Uint8Array(W * H * 3);
  for (let i = 0; i < W * H; i++) rgb.set(colourAt(i % W, Math.floor(i / W)), i * 3);
  return readWideBlock(testContext(), { rgb, w: W, h: H }, { x0: 0, x1: W - 1, y0: 0, y1: H - 1, cc: BLUE });
}

// The rules must go: row 2 is a run of 79 where 20 is enough, and column 50 still has 19 inked
// pixels where 16 are enough.
test.each<[string, (x: number, y: number) => Rgb]>([
  ['white on the block', (x, y) => (isCode(x, y) || isDigit(x, y) ? WHITE : BLUE)],
  [
    'black on a light margin',
    (x, y) => (isCode(x, y) ? WHITE : isDigit(x, y) ? BLACK : x > 31 ? WHITE : BLUE),
  ],
  [
    'between rules',
    (x, y) => (isCode(x, y) || isDigit(x, y) || (x > 40 && (y === 2 || x === 50)) ? WHITE : BLUE),
  ],
])('a quantity %s is found beside the code', (_, colourAt) => {
  const { quantityStart, quantityGlyphs } = read(colourAt);
  expect(quantityStart).toBe(32);
  expect(quantityGlyphs.map(({ first, width, height }) => [first + quantityStart, width, height])).toEqual([
    [60, 6, 10],
    [72, 6, 10],
    [84, 6, 10],
  ]);
});

test('the code is cut out without the quantity', () => {
  const { cell } = read((x, y) => (isCode(x, y) || isDigit(x, y) ? WHITE : BLUE));
  // Three values per pixel of stroke and dot. The dot keeps the stroke from being cleared as a
  // frame: only 22 of the 46 outline pixels around both are inked, below the 60% limit.
  expect(cell.filter((value) => value === 0)).toHaveLength(3 * (4 * 12 + 4 * 4));
});

test('a block no wider than a code has no quantity', () => {
  // The code's width is capped at the block's 30 columns, which leaves a quantity zone of width 0.
  const image = { rgb: new Uint8Array(30 * 20 * 3).fill(90), w: 30, h: 20 };
  const narrow = readWideBlock(testContext(), image, { x0: 0, x1: 29, y0: 0, y1: 19, cc: [90, 90, 90] });
  expect([narrow.quantityStart, narrow.quantityInk.length, narrow.quantityGlyphs]).toEqual([30, 0, []]);
});
