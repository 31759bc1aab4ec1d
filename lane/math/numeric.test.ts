/*
 * Pins the edge cases of the numeric helpers: ties, wrapping, empty lists, runs at the end and
 * rounding. Long lists get their own test because they are ranked by buckets, not by a full sort.
 */
import { expect, test } from 'vitest';
import {
  arangeCount,
  bestPhaseOn,
  fold,
  lineHitScore,
  median,
  phaseDistance,
  rint,
  segments,
  upperMedian,
} from './numeric.ts';

test('halves go to the even neighbour', () => {
  expect([0.5, 1.5, -1.5, 2.5, 3.5, -2.5, 2.49, 2.51].map(rint)).toEqual([0, 2, -2, 2, 4, -2, 2, 3]);
});

test('phases wrap round', () => {
  expect(fold(-3, 20)).toBe(17);
  expect(fold(40, 20)).toBe(0);
  expect(phaseDistance(19.8, 0.2, 20)).toBeCloseTo(0.4, 10);
});

test('medians sort a copy', () => {
  const list = [10, 9, 100, 1];
  expect(median(list)).toBe(9.5);
  expect(upperMedian(list)).toBe(10);
  expect(list).toEqual([10, 9, 100, 1]);
  expect(median([])).toBeNaN();
  expect(upperMedian([])).toBe(0);
});

test('the middle of a long list is that of the sorted one', () => {
  // 6000 of the 9001 values are 255, so the bucket holding the middle is itself long and ends the
  // search as a list of equal values.
  const list = Array.from({ length: 9001 }, (_, i) => (i % 3 ? 255 : ((i * 7919) % 4001) / 16));
  expect(upperMedian(list)).toBe(255);
  const paler = list.map((value, i) => (i % 2 ? value : -value / 3));
  expect(upperMedian(paler)).toBe([...paler].sort((a, b) => a - b)[4500]);
});

test('runs end with the profile', () => {
  expect(segments([0, 1, 1, 0, 1], 1)).toEqual([1.5, 4]);
});

test('a sequence is counted, not accumulated', () => {
  expect(arangeCount(0, 1, 0.25)).toEqual([0, 0.25, 0.5, 0.75]);
  expect(arangeCount(0, 1.1, 0.25)).toHaveLength(5);
  expect(arangeCount(1, 0, 0.25)).toEqual([]);
  // -14.21 / -0.05 is about 284.2, rounded up to 285.
  expect(arangeCount(23.5, 9.29, -0.05)).toHaveLength(285);
});

test('the best phase puts every line on a peak', () => {
  // Peaks stand at 7, 27 … 187. Samples reach 0.6 to each side, so 7.9 still hits, and the first
  // full score comes early: 5.95 + 0.6 rounds to 7.
  const profile = Float64Array.from({ length: 200 }, (_, i) => (i % 20 === 7 ? 0.3 : 0));
  expect(lineHitScore(profile, 20, 7.9)).toBe(1);
  expect(lineHitScore(profile, 20, 10)).toBe(0);
  expect(lineHitScore(profile, 20, 200)).toBe(0);
  expect(bestPhaseOn(profile, 20)).toEqual([1, expect.closeTo(5.95, 2)]);
});
