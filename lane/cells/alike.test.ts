import { expect, test } from 'vitest';
import { firstsAlike } from './alike.ts';
import { CELL, cellMedian } from './patch.ts';

const THREE = ['####', '...#', '####', '...#', '####'];
const EIGHT = ['####', '#..#', '####', '#..#', '####'];

/** A digit of strokes 2 pixels wide on a bead, with the noise of a picture saved with loss. */
function cell(digit: readonly string[], bead: number, seed: number): Uint8Array {
  let state = seed;
  const noise = () => {
    state = (state * 16807) % 2147483647;
    return (state % 13) - 6;
  };
  return Uint8Array.from({ length: CELL * CELL * 3 }, (_, i) => {
    const [x, y] = [Math.floor(i / 3) % CELL, Math.floor(i / 3 / CELL)];
    const isInk = digit[(y - 10) >> 1]?.[(x - 12) >> 1] === '#';
    return (isInk ? 40 : bead) + noise();
  });
}

test('cells count as alike in spite of noise, never with another digit or bead', () => {
  const cells = [
    cell(THREE, 200, 1),
    cell(EIGHT, 200, 2),
    cell(THREE, 200, 3),
    cell(THREE, 190, 4),
    cell(EIGHT, 200, 5),
  ];
  expect(firstsAlike(cells, cells.map(cellMedian))).toEqual([0, 1, 0, 3, 1]);
});
