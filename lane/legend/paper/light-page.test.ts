/*
 * Swaps the lightness of a small page and checks the verdict on its ground, one pixel of print and
 * the way back.
 */
import { expect, test } from 'vitest';
import { isDarkPage, withLightnessSwapped } from './light-page.ts';

test('a dark page turns light with its print dark, and back into what it was', () => {
  const [w, h] = [60, 60];
  const dark = { rgb: new Uint8Array(3 * w * h).fill(30), w, h };
  // A red block, and white print beside it.
  dark.rgb.set([255, 75, 70], 3 * (50 * w + 10));
  dark.rgb.set([240, 240, 240], 3 * (50 * w + 20));
  const grid = { x0: 5, x1: 54, y0: 5, y1: 40 };
  const light = withLightnessSwapped(dark);
  expect([dark, light].map((page) => isDarkPage(page, grid))).toEqual([true, false]);
  // The shift is 255 − 240 − 240 = −225, so 240 becomes 15.
  expect([...light.rgb.subarray(3 * (50 * w + 20)).subarray(0, 3)]).toEqual([15, 15, 15]);
  expect(withLightnessSwapped(light)).toEqual(dark);
});
