import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { paint, WHITE } from '../testing.ts';
import { measureBend } from './bend.ts';

const CELL = 24;
const COUNT = 24;
const SIZE = CELL * (COUNT + 2);
const LOC = { originX: CELL, originY: CELL, pitchX: CELL, pitchY: CELL, cols: COUNT, rows: COUNT };
const GREY: Rgb = [170, 170, 170];
const FAINT: Rgb = [245, 245, 245];
const INK: Rgb = [40, 40, 40];

/** A grid whose upright lines are shifted by so many pixels, which depend on where they should be. */
const sheet = (shiftAt: (x: number) => number) => {
  const lines = Array.from({ length: COUNT + 3 }, (_, i) => i * CELL + shiftAt(i * CELL));
  return paint(SIZE, SIZE, (x, y) => {
    const isLine =
      lines.some((line) => Math.abs(x - line) < 1) || Math.abs(y - Math.round(y / CELL) * CELL) < 1;
    return isLine ? GREY : WHITE;
  });
};

test.each([
  ['lifted edge', (x: number) => CELL * 2.2 * Math.max(0, x / SIZE - 0.4) ** 2],
  ['fold, one half of it foreshortened by a twentieth', (x: number) => 0.05 * Math.max(0, SIZE / 2 - x)],
  ['sharp fold, cells beyond it a fifth longer', (x: number) => 0.2 * Math.max(0, x - 0.6 * SIZE)],
])('lines are followed over a %s, out to columns that the lattice misses', (_, shiftAt) => {
  const bent = measureBend(sheet(shiftAt), { ...LOC, originX: 3 * CELL, cols: COUNT - 3 });
  for (const column of [2, 5, 12, 18, 23]) {
    const [x, y] = bent?.(column * CELL, SIZE / 2) ?? [0, 0];
    expect(Math.abs(x - column * CELL - shiftAt(column * CELL))).toBeLessThan(CELL / 8);
    expect(Math.abs(y - SIZE / 2)).toBeLessThan(CELL / 8);
  }
});

test('a sharp crease is followed in a narrow chart, too, where it takes up much of the lines', () => {
  const shiftAt = (x: number) => 0.2 * Math.max(0, x - 6.5 * CELL);
  const bent = measureBend(sheet(shiftAt), { ...LOC, cols: 12 });
  for (const column of [2, 5, 9, 12]) {
    const [x] = bent?.(column * CELL, SIZE / 2) ?? [0];
    expect(Math.abs(x - column * CELL - shiftAt(column * CELL))).toBeLessThan(CELL / 8);
  }
});

/** Where the strokes of a cell's code are, as shares of the cell. */
const isInk = (x: number, y: number) =>
  x > 0.1 && x < 0.9 && y > 0.3 && y < 0.7 && (y < 0.36 || y > 0.64 || x % 0.2 < 0.08);

test('a flat sheet is left alone, though its codes show clearer than its lines', () => {
  const codes = paint(SIZE, SIZE, (x, y) => {
    const [u, v] = [(x / CELL) % 1, (y / CELL) % 1];
    if (isInk(u, v)) return INK;
    return u < 1 / CELL || v < 1 / CELL ? FAINT : WHITE;
  });
  expect(
    measureBend(
      sheet(() => 0),
      LOC,
    ),
  ).toBeNull();
  expect(measureBend(codes, LOC)).toBeNull();
});
