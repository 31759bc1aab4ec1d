/*
 * Paints chips on white paper and checks which rows and chips `chipStripFind` returns, real or
 * filled in.
 */
import { expect, test } from 'vitest';
import { testContext } from '../../core/testing.ts';
import { chipStripFind } from './find-strip.ts';

const W = 420;
const H = 300;
/**
 * The grid ends at row 100, so the search begins at 100 + 0.6 × 20 = 112, above the chips at 130.
 */
const loc = { originX: 0, originY: 0, pitchX: 20, pitchY: 20, cols: 21, rows: 5 };

/** Chips 40 × 24 pixels on white paper; the pale ones show only their print. */
function picture(chips: { x: number; y: number; pale?: boolean }[]) {
  const rgb = new Uint8Array(W * H * 3).fill(255);
  const fill = (x0: number, y0: number, w: number, h: number, colour: number[]) => {
    for (let y = y0; y < y0 + h; y++) for (let x = x0; x < x0 + w; x++) rgb.set(colour, (y * W + x) * 3);
  };
  for (const { x, y, pale } of chips) {
    if (!pale) fill(x, y, 40, 24, [230, 40, 60]);
    fill(x + 10, y + 8, 8, 6, [0, 0, 0]);
  }
  return { rgb, w: W, h: H };
}

const row = (...places: number[]) => places.map((x) => ({ x, y: 130 }));

// Starts at 100, 160, 220 and 340 have a usual step of 60, so one slot at 280 is tried and kept
// only if it holds ink.
test.each([
  [
    'a pale chip is known by its place and print',
    [...row(100, 160, 220, 340), { x: 280, y: 130, pale: true }],
    [0, 0, 0, 1, 0],
  ],
  ['an empty place stays empty', row(100, 160, 220, 340), [0, 0, 0, 0]],
  ['three chips are no legend', row(100, 160, 220), null],
])('%s', (_, chips, expected) => {
  const strip = chipStripFind(testContext(), picture(chips), loc);
  const synths = strip?.rows.flatMap(({ chips }) => chips.map(([, , synth]) => synth));
  expect(synths ?? null).toEqual(expected);
  if (strip) expect(strip).toMatchObject({ medTextH: 6, rows: [{ by0: 130, by1: 153 }] });
});

test('a row that goes on beyond the searched part is found whole', () => {
  const three = [116, 152, 188].flatMap((y) => [20, 80, 140, 200].map((x) => ({ x, y })));
  const small = { ...loc, pitchX: 15, pitchY: 15, rows: 7 };
  // The window ends at 105 + 6 × 15 = 195 and cuts the third row down to 8 pixels, under the least
  // height of 9. Two even rows, 36 apart, make the search go on to 233.
  const strip = chipStripFind(testContext({ CHIP_STRIP_WIN: '6' }), picture(three), small);
  expect(strip?.rows.map(({ by0, by1 }) => [by0, by1])).toEqual([
    [116, 139],
    [152, 175],
    [188, 211],
  ]);
});
