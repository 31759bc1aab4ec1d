/*
 * Pins down which run lengths count and which gaps between grid and ruler are credible.
 */
import { expect, test } from 'vitest';
import { rulerCredible, rulerRuns } from './band.ts';

test('only runs of the right length count', () => {
  expect(rulerRuns([0, 1, 1, 0, 1, 1, 1], 7, 2, 2)).toBe(1);
  // Cut off after six entries, the run of three becomes one of two and counts too.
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
