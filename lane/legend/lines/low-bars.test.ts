/*
 * Checks that findLowBars splits a wide field by the width of single ones.
 */
import { expect, test } from 'vitest';
import { findLowBars } from './low-bars.ts';

const field = (x0: number, x1: number) => ({ x0, x1, y0: 0, y1: 12 });

test('bars whose gap blurred away are as wide as single ones', () => {
  // 154 pixels hold three bars of 50, which leaves (154 - 150) / 2 = 2 for each gap.
  const joined = field(106, 259);
  // At 24 by 13 it is less than twice as wide as high, so it is dropped.
  const title = field(300, 323);
  const { bars, single } = findLowBars([field(0, 49), field(53, 102), joined, title]);
  expect(single).toBe(2);
  expect(bars.map(({ x0, x1 }) => [x0, x1])).toEqual([
    [0, 49],
    [53, 102],
    [106, 155],
    [158, 207],
    [210, 259],
  ]);
});
