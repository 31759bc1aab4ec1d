/*
 * Checks number helpers that work around a chart's legend and rulers, from a Fourier transform to
 * votes for a header's offset. The tests share no state; the one for quantities changes its own
 * context halfway.
 */
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { fftInPlace } from '../math/fft.ts';
import { headerOffset, numericHeaderRoundEnd } from '../rulers/numeric-header.ts';
import { qtyWinInLegendQ } from './quantity-window.ts';
import { rulerCredible, rulerRuns } from './ruler-band.ts';

test('the transform finds a wave’s frequency and sign', () => {
  const re = Float64Array.from({ length: 64 }, (_, i) => Math.cos((2 * Math.PI * 5 * i) / 64));
  const im = Float64Array.from({ length: 64 }, (_, i) => Math.sin((2 * Math.PI * 5 * i) / 64));
  fftInPlace(re, im);
  re.forEach((value, i) => {
    // The result isn't scaled, so 64 samples of size 1 add up to 64. A transform of the opposite
    // sign would peak at bin 59 instead of 5.
    expect(value, `bin ${i}`).toBeCloseTo(i === 5 ? 64 : 0, 10);
    expect(im[i]).toBeCloseTo(0, 10);
  });
  const impulse = [new Float64Array([1, 0, 0, 0]), new Float64Array(4)] as const;
  fftInPlace(...impulse);
  expect(impulse).toEqual([new Float64Array(4).fill(1), new Float64Array(4)]);
});

test('only runs of the right length count', () => {
  // With all 7 values the last run is three long and doesn't count; with 6 it is cut to two and
  // does.
  expect(rulerRuns([0, 1, 1, 0, 1, 1, 1], 7, 2, 2)).toBe(1);
  expect(rulerRuns([0, 1, 1, 0, 1, 1, 1], 6, 2, 2)).toBe(2);
});

test.each([
  [800, 900, false],
  [700, 900, true],
  [800, 950, true],
  [800, 810, true],
  [800, 540, false],
])('a grid that ends at %i and a ruler from %i on: credible %s', (bottom, ytopPx, credible) => {
  expect(rulerCredible(bottom, { ytopPx }, 1000)).toBe(credible);
});

test('quantities are read only near the legend’s own', () => {
  const ctx = testContext();
  expect(qtyWinInLegendQ(ctx, 133, 823)).toBe(true);
  ctx.run.qtyRegion = { y0: 1189, y1: 1342, n: 5 };
  // This window ends 39 above the region's start and still passes; the next one ends 366 above it.
  expect(qtyWinInLegendQ(ctx, 1100, 1150)).toBe(true);
  expect(qtyWinInLegendQ(ctx, 133, 823)).toBe(false);
});

test('a header’s numbers vote for one offset', () => {
  const offset = (text: string) => headerOffset(text, 3, 52);
  // Both numbers lie 6 above their offset: 7 gives 1 and 53 gives 47, but 54 is already too high.
  expect(['07', '53', '54', '1a', ''].map(offset)).toEqual([1, 47, null, null, null]);
  expect(numericHeaderRoundEnd(40, 12, 0)).toBe(29);
  expect(numericHeaderRoundEnd(10, 6, 0)).toBe(10);
});
