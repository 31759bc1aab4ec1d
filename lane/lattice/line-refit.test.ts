import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { testContext } from '../core/testing.ts';
import type { Lattice } from '../geometry/axis.ts';
import { refitToLines } from './line-refit.ts';
import { scanAxis } from './scan.ts';
import { paint, WHITE } from './testing.ts';

const BLACK: Rgb = [0, 0, 0];
const GREY: Rgb = [190, 190, 190];

/** 30 × 30 cells of 24 pixels from 50 on, in squares of two colours, with lines of `width` pixels and printed codes. */
const chart = (width: number) =>
  paint(820, 820, (x, y) => {
    const [u, v] = [(x - 50 + 24) % 24, (y - 50 + 24) % 24];
    if (Math.min(x, y) < 50 || Math.max(x, y) > 770) return WHITE;
    if (u < width || v < width) return GREY;
    if (u > 7 && u < 17 && v > 8 && v < 16 && u % 4 < 2) return BLACK;
    return Math.floor((x - 50) / 96) % 2 ? [120, 40, 160] : [250, 220, 90];
  });

function refit(width: number, pitch: number, origin: number): Lattice {
  const image = chart(width);
  const scans = { X: scanAxis(image, 'X'), Y: scanAxis(image, 'Y') };
  const cells = { pitch, origin, count: 33 };
  return refitToLines(testContext(), scans, { X: cells, Y: cells }, { X: [1, 30], Y: [1, 30] });
}

test.each([1, 2, 3])('the lattice lands on the middle of lines %i pixels wide', (width) => {
  const { X, Y } = refit(width, 24.1, 24.5);
  for (const { pitch, origin } of [X, Y]) {
    expect(pitch).toBeCloseTo(24, 1);
    expect(origin + pitch).toBeCloseTo(50 + width / 2, 0);
  }
});

test('printed codes alone don’t move the lattice', () => {
  expect(refit(0, 24.1, 24.5).X).toMatchObject({ pitch: 24.1, origin: 24.5 });
});
