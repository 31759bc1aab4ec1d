/*
 * Checks two ways to part bars that hang together: by the width that single bars share, and by a
 * change of colour within one field.
 */
import { expect, test } from 'vitest';
import { cutByColour, cutJoinedBars } from './joined-bars.ts';

const bar = (x0: number, x1: number, y0 = 0) => ({ x0, x1, y0, y1: y0 + 29 });

test('joined bars of like colours end where single ones would, also when a pale end is missing', () => {
  const single = [0, 104, 209, 313, 418].map((x0) => bar(x0, x0 + 103));
  // Single bars start from 0 to 418 in four steps of 104.5, so cuts fall at 104.5 and 313.5,
  // rounded up. The second bar's 172 pixels exceed 1.4 steps (146.3), so it is cut though
  // incomplete.
  const joined = [bar(0, 208, 44), bar(209, 380, 44), bar(522, 625)];
  const parts = cutJoinedBars([...single, ...joined]).map((cut) => cut.map(({ x0, x1 }) => [x0, x1]));
  expect(parts.slice(0, 5)).toEqual(single.map(({ x0, x1 }) => [[x0, x1]]));
  expect(parts.slice(5)).toEqual([
    [
      [0, 104],
      [105, 208],
    ],
    [
      [209, 313],
      [314, 380],
    ],
    [[522, 625]],
  ]);
});

test('a field whose colour changes is several bars', () => {
  const [w, h] = [60, 10];
  const rgb = new Uint8Array(3 * w * h);
  for (let pixel = 0; pixel < w * h; pixel++) {
    // The edge is blurred over three pixels.
    const share = Math.max(0, Math.min(1, ((pixel % w) - 28) / 3));
    // Only red changes, by 80 in all, which is above the 45 that parts two colours.
    rgb.set([230 - 80 * share, 140, 170], 3 * pixel);
  }
  const field = { x0: 0, x1: 59, y0: 0, y1: 9, pts: Int32Array.from({ length: w * h }, (_, i) => i) };
  const [left, right] = cutByColour({ rgb, w, h }, field);
  expect(left.x1 + 1).toBe(right.x0);
  expect(Math.abs(right.x0 - 29)).toBeLessThan(3);
});
