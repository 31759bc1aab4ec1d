import { expect, test } from 'vitest';
import { measureLongLines } from './long-lines.ts';

/** Blocks of two brightnesses, so many pixels wide, between white margins. */
function blocks(pitch: number, height: number): Float64Array {
  return Float64Array.from({ length: 300 * height }, (_, i) => {
    const x = (i % 300) - 40;
    return x < 0 || x >= 10 * pitch ? 255 : Math.floor(x / pitch) % 2 ? 40 : 160;
  });
}

test('edges that cross the whole picture give its lattice, short ones give none', () => {
  const found = measureLongLines(blocks(20, 100), 300, 100, 'X');
  expect(found).toMatchObject({ pitch: expect.closeTo(20), cells: 10 });
  expect(Math.abs((found?.first ?? 0) - 40)).toBeLessThanOrEqual(1);
  expect(measureLongLines(blocks(20, 50), 300, 50, 'X')).toBeNull();
  expect(measureLongLines(blocks(20, 100), 300, 100, 'Y')).toBeNull();
});
