/*
 * Draws a small synthetic band and checks which of its marks survive as glyph runs, along either
 * axis, enlarged or cut short.
 */
import { expect, test } from 'vitest';
import { glyphsOnBand } from './glyphs.ts';

const W = 60;
const H = 20;
const WHOLE = { x0: 0, y0: 0, x1: W, y1: H };

/** A dark band with two light digits, a separator through its whole height and a red stroke. */
function band() {
  const rgb = new Uint8Array(W * H * 3);
  for (let i = 0; i < W * H; i++) {
    const x = i % W;
    const y = Math.floor(i / W);
    const isDigit = y >= 6 && y < 14 && ((x >= 10 && x < 14) || (x >= 40 && x < 45));
    // Two pixels in one row, fewer than the three pixels and three rows a run needs.
    const isSpeck = x >= 20 && x < 22 && y === 9;
    const isRed = x >= 50 && x < 56 && y > 3 && y < 12;
    rgb.set(isRed ? [230, 90, 90] : isDigit || isSpeck || x === 30 ? [240, 240, 240] : [40, 40, 90], i * 3);
  }
  return { rgb, w: W };
}

test('digits stand out from their band, whatever its colour; separators, specks and red paint don’t', () => {
  const { glyphs } = glyphsOnBand(band(), WHOLE, 'X');
  expect(glyphs).toEqual([
    { first: 10, last: 13, nearest: 6, furthest: 13, inked: 32 },
    { first: 40, last: 44, nearest: 6, furthest: 13, inked: 40 },
  ]);
});

test('a vertical band is read downwards, enlarged, and only as far as wanted', () => {
  // Read downwards, the digit at rows 6 to 13 and the speck at row 9 share places, so they make
  // one run; doubled, row 6 begins at 12, and blending may spread ink to 11.
  const along = glyphsOnBand(band(), { ...WHOLE, x0: 5, x1: 25 }, 'Y', { zoom: 2 });
  expect([along.w, along.h]).toEqual([40, 40]);
  expect(along.glyphs).toHaveLength(1);
  expect(along.glyphs[0].first).toBeGreaterThanOrEqual(11);
  // Ink from 35 on is cleared, which drops the digit at 40.
  expect(glyphsOnBand(band(), WHOLE, 'X', { end: 35 }).glyphs).toHaveLength(1);
  expect(glyphsOnBand(band(), WHOLE, 'X', { ground: 240 }).ground).toBe(240);
});
