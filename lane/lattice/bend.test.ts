import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { measureBend } from './bend.ts';
import { paint, WHITE } from './testing.ts';

const CELL = 24;
const COUNT = 24;
const SIZE = CELL * (COUNT + 2);
const LOC = { originX: CELL, originY: CELL, pitchX: CELL, pitchY: CELL, cols: COUNT, rows: COUNT };
const GREY: Rgb = [170, 170, 170];

/** A grid whose lines are lifted off their places towards the right edge, by up to `lift` cells. */
const shiftAt = (x: number, lift: number) => lift * CELL * Math.max(0, x / SIZE - 0.4) ** 2 * 2.8;
const sheet = (lift: number) =>
  paint(SIZE, SIZE, (x, y) => {
    const place = x - shiftAt(x, lift);
    const isOn = (at: number) => Math.abs(at - Math.round(at / CELL) * CELL) < 1;
    return isOn(place) || isOn(y) ? GREY : WHITE;
  });

test('a lifted sheet is followed to where its lines run, a flat one is left alone', () => {
  const bent = measureBend(sheet(0.8), LOC);
  for (const x of [0.2, 0.5, 0.7, 0.9].map((share) => share * SIZE)) {
    const [found, level] = bent?.(x, SIZE / 2) ?? [];
    expect(Math.abs((found ?? 0) - x - shiftAt(found ?? 0, 0.8))).toBeLessThan(CELL / 8);
    expect(level).toBeCloseTo(SIZE / 2, -0.5);
  }
  expect(measureBend(sheet(0), LOC)).toBeNull();
});
