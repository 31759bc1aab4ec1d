import { expect, test } from 'vitest';
import { fold } from '../math/numeric.ts';
import { findCommonPitch } from './common-pitch.ts';
import { paint } from './testing.ts';

const CELL = 31;
const [LEFT, TOP, COLUMNS, ROWS] = [260, 150, 15, 12];

/** A photographed screen with strokes in the middle of its chart's cells; its stripes are far stronger than the lines. */
const photograph = (line: number) =>
  paint(900, 700, (x, y) => {
    const [right, down] = [x - LEFT, y - TOP];
    const isIn = right >= 0 && right <= COLUMNS * CELL && down >= 0 && down <= ROWS * CELL;
    const isLine = isIn && (right % CELL === 0 || down % CELL === 0);
    const isStroke = isIn && [12, 18].includes(right % CELL) && Math.abs((down % CELL) - CELL / 2) < 6;
    const light = 200 + 25 * Math.sin(x / 1.9 + y / 2.3) - (isLine ? line : 0) - (isStroke ? 60 : 0);
    return [light, light, light];
  });

test('cells are found by lines that moiré hides', () => {
  const found = findCommonPitch(photograph(8));
  expect(found?.X[0]).toBeCloseTo(CELL, 0);
  expect(found?.Y[0]).toBeCloseTo(CELL, 0);
  const beside = fold((found?.X[1] ?? 0) - LEFT + CELL / 2, CELL) - CELL / 2;
  expect(Math.abs(beside)).toBeLessThan(3);
});

test('strokes along one axis alone make no cells', () => {
  expect(findCommonPitch(photograph(0))).toBeNull();
});
