import { expect, test } from 'vitest';
import { cellMedian } from './patch.ts';

test('a cell’s colour is the mean of its two middle values', () => {
  const cell = new Uint8Array(3072).fill(10);
  for (let i = 0; i < 512 * 3; i += 3) cell[i] = 200;
  expect(cellMedian(cell)).toEqual([105, 10, 10]);
});
