/*
 * Lays a 30 × 17 pattern into two opposite corners of a 104 × 104 board at each quarter turn, and
 * checks that panTo and placement undo each other's rounding.
 */
import { expect, test } from 'vitest';
import type { ScreenSettings } from '../state.ts';
import { panTo, placement } from './placement.ts';

const pattern = { grid: [], cols: 30, rows: 17 };

test.each([0, 90, 180, 270] as const)(
  'turned by %i°, the pattern lies in the corner it is laid into',
  (rotate) => {
    const view = { panX: 0, panY: 0, screen: { rotate, mirror: false } as ScreenSettings };
    const [width, height] = rotate % 180 ? [17, 30] : [30, 17];
    for (const [left, top] of [
      [0, 0],
      [104 - width, 104 - height],
    ]) {
      // At 90° and left 0, panTo gives ceil(-6.5) = -6, and turnedBox comes back to floor(-6 +
      // 6.5) = 0.
      const place = placement({ ...view, ...panTo(left, top, view, pattern) }, pattern);
      const corners = [place(0, 0), place(30, 17)];
      // Turning changes which corner ends up top left, so the smaller value on each axis is
      // compared.
      expect([0, 1].map((axis) => Math.min(...corners.map((corner) => corner[axis])))).toEqual([left, top]);
    }
  },
);
