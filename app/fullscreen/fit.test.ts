/*
 * Checks fitPicture with free space that is too narrow, just enough and negative.
 */
import { expect, test } from 'vitest';
import { fitPicture } from './fit.ts';

const BARE = { listWidth: 0, toolbarHeight: 0, aboveHeight: 0, belowHeight: 0 };

test('a picture fits into what lists and bars leave free, centred between the bars', () => {
  const square = { width: 640, height: 640 };
  const phone = { width: 400, height: 800 };
  // Width decides: (400 − 180 − 16) / 640 = 0.31875, while the height would allow 388 / 640.
  expect(fitPicture(square, phone, { ...BARE, listWidth: 180, toolbarHeight: 396 })).toEqual({
    scale: 0.31875,
    centreY: 0,
  });
  expect(
    fitPicture({ width: 100, height: 624 }, phone, { ...BARE, aboveHeight: 100, belowHeight: 60 }),
  ).toEqual({ scale: 1, centreY: 20 });
  // 10 − 16 leaves −6 pixels, so the scale falls back to 1.
  expect(fitPicture(square, { width: 10, height: 10 }, BARE).scale).toBe(1);
});
