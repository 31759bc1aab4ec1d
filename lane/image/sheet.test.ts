import { expect, test } from 'vitest';
import { findSheet } from './sheet.ts';

const [W, H] = [800, 600];
const TABLE = [150, 110, 80];
const PAPER = [225, 222, 214];
const DARK = [60, 40, 90];

type Part = [from: number, to: number, top: number, bottom: number, colour: readonly number[]];

/** A picture of rectangles, one over the other. */
function drawn(...parts: Part[]) {
  const rgb = new Uint8Array(3 * W * H);
  for (const [from, to, top, bottom, colour] of parts)
    for (let y = top; y < bottom; y++) for (let x = from; x < to; x++) rgb.set(colour, 3 * (y * W + x));
  return { rgb, w: W, h: H };
}

const WHOLE: Part = [0, W, 0, H, TABLE];
const SHEET: Part = [200, 640, 100, 520, PAPER];
const CHEQUERS = Array.from({ length: 96 }, (_, i): Part => {
  const row = Math.floor(i / 8);
  const x = 100 * (i % 8) + 50 * (row % 2);
  return [x, x + 50, 50 * row, 50 * row + 50, PAPER];
});
const FIGURE: Part = [260, 600, 200, 400, DARK];

test.each<[string, Part[], number[]]>([
  ['a sheet on a table', [WHOLE, SHEET, FIGURE], [200, 640, 100, 520]],
  ['fingers on a side', [WHOLE, SHEET, FIGURE, [150, 260, 200, 330, [190, 140, 120]]], [200, 640, 100, 520]],
  ['a chequered cloth as bright as paper', [WHOLE, ...CHEQUERS, SHEET, FIGURE], [200, 640, 100, 520]],
  ['a smaller sheet beside it', [WHOLE, [20, 120, 200, 330, PAPER], SHEET, FIGURE], [200, 640, 100, 520]],
  ['a sheet that goes on beyond the picture', [WHOLE, [0, 640, 0, H, PAPER], FIGURE], [0, 640, 0, H]],
  [
    'a row of dark chips below a chart',
    [
      [0, W, 0, H, PAPER],
      [0, W, 440, 500, DARK],
    ],
    [0, W, 0, H],
  ],
])('%s', (_, parts, sides) => {
  const { across, down } = findSheet(drawn(...parts));
  const found = [across.from, across.to, down.from, down.to];
  for (const [i, side] of sides.entries())
    expect(Math.abs(found[i] - side), `side ${i}: ${found}`).toBeLessThan(9);
});
