/*
 * Runs the swatch samplers on small painted pictures in which a green block lies under, above or
 * left of one fixed code box.
 */
import { expect, test } from 'vitest';
import { paint, WHITE } from '../../lattice/testing.ts';
import { swatchAbove, swatchAround, swatchLeft, swatchUnder } from './swatches.ts';

const GREEN = [40, 160, 80] as const;
const INK = [20, 20, 20] as const;
const CODE = { x0: 40, x1: 60, y0: 30, y1: 40 };

/** A code in ink stripes, with a green block wherever its layout puts it. */
const legend = (x0: number, x1: number, y0: number, y1: number) =>
  paint(100, 60, (x, y) => {
    // Stripes at x 44, 48, 52 and 56 cover few of the box's pixels, so the median under the code
    // stays green.
    const isCode = x >= 42 && x <= 58 && y >= 32 && y <= 38;
    if (isCode && x % 4 === 0) return INK;
    return x >= x0 && x <= x1 && y >= y0 && y <= y1 ? GREEN : WHITE;
  });

test.each([
  [
    'printed on its block',
    legend(30, 70, 22, 48),
    { around: GREEN, above: GREEN, under: GREEN, left: GREEN },
  ],
  ['below its block', legend(35, 65, 10, 27), { around: WHITE, above: GREEN }],
  ['right of its block', legend(20, 37, 28, 42), { around: WHITE, above: WHITE, left: GREEN }],
])('the colours around a code %s', (_, image, expected) => {
  const found = {
    around: swatchAround(image, CODE),
    above: swatchAbove(image, CODE),
    under: swatchUnder(image, CODE),
    left: swatchLeft(image, CODE),
  };
  // Compares just the colours that a case lists; the others may be anything.
  expect(found).toMatchObject(expected);
});

test('a code in the picture’s corner has no colour above it or left of it', () => {
  const image = legend(0, 99, 0, 59);
  // The band above would end at row -2 and the left one at column -1, so both are null although
  // the whole picture is green.
  const corner = { x0: 0, x1: 20, y0: 0, y1: 10 };
  expect([swatchAbove(image, corner), swatchLeft(image, corner)]).toEqual([null, null]);
});
