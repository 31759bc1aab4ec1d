import { expect, test } from 'vitest';
import { buildFeatures, buildPhotoFeatures } from './features.ts';
import { paint, WHITE } from './testing.ts';

/** 2 × 1 cells of 20 pixels: a red one in thin black lines, and white paper. The first starts 4 pixels outside. */
const picture = paint(36, 20, (x, y) => {
  if (x > 16) return WHITE;
  return x === 16 || y === 0 ? [0, 0, 0] : [200, 100, 50];
});

const lattice = { X: { pitch: 20, origin: -4, count: 2 }, Y: { pitch: 20, origin: 0, count: 1 } };

test('a cell is described by its colour, its edges and its place', () => {
  const features = buildFeatures(picture, lattice, { columns: 3, rows: 2 });
  const cell = (x: number, y: number) =>
    Array.from({ length: 11 }, (_, channel) => features[(channel * 2 + y) * 3 + x]);
  const luma = 0.299 * 200 + 0.587 * 100 + 0.114 * 50;
  const [red, green, blue, light, vivid] = [200, 100, 50, luma, 150].map((value) =>
    expect.closeTo(value / 255, 5),
  );
  expect(cell(0, 0)).toEqual([red, green, blue, light, expect.closeTo(0, 5), 0, 1, 1, 0, 0, vivid]);
  expect(cell(1, 0)).toEqual([1, 1, 1, 1, 0, 0, 1, 1, 1, 0, 0]);
  expect(cell(2, 0)).toEqual(Array(11).fill(0));
  expect(cell(0, 1)).toEqual(Array(11).fill(0));
});

test('a border that a photograph hides in its middle is still seen', () => {
  const isHidden = (at: number) => at >= 8 && at <= 12;
  const photo = paint(20, 20, (x, y) =>
    (x === 0 && !isHidden(y)) || (y === 0 && !isHidden(x)) ? [0, 0, 0] : WHITE,
  );
  const cell = { X: { pitch: 20, origin: 0, count: 1 }, Y: { pitch: 20, origin: 0, count: 1 } };
  const size = { columns: 1, rows: 1 };
  expect(buildFeatures(photo, cell, size)[6]).toBe(0);
  expect(buildPhotoFeatures(photo, cell, size)[6]).toBeGreaterThan(0.5);
});
