/*
 * Checks clampKeystoneCorner on the first corner of a box 0.8 wide and 0.4 high, whose shorter
 * side gives a radius of 0.3 × 0.4 = 0.12.
 */
import { expect, test } from 'vitest';
import { cornersOf } from '../../shell/homography.ts';
import { clampKeystoneCorner } from './corners.ts';

test('a corner moves within a circle around home, and never out of the window', () => {
  const home = cornersOf({ left: 0.1, top: 0.125, right: 0.9, bottom: 0.525 });
  const moved = (x: number, y: number) => {
    const corner = clampKeystoneCorner({ x, y }, 0, home);
    return [corner.x, corner.y].map((value) => Number(value.toFixed(6)));
  };
  expect(moved(0.15, 0.2)).toEqual([0.15, 0.2]);
  expect(moved(0.1, 0.125)).toEqual([0.1, 0.125]);
  expect(moved(0.9, 0.125)).toEqual([0.22, 0.125]);
  expect(moved(-0.5, 0.125)).toEqual([0, 0.125]);
  // The distance is 0.5, so the move shrinks by 0.12 / 0.5 = 0.24: 0.1 + 0.3 × 0.24 = 0.172.
  expect(moved(0.1 + 0.3, 0.125 + 0.4)).toEqual([0.172, 0.221]);
});
