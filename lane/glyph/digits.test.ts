/*
 * Checks where a glyph's ink lands in a 32 × 32 cell, and how a model's scores or its failure turn
 * into readings, with stubs as models.
 */
import { expect, test } from 'vitest';
import type { ModelSession } from '../core/sessions.ts';
import { readDigitCells, rulerDigitCell } from './digits.ts';

/**
 * Indexes rise row by row, so the first and last inked ones give the top and bottom rows.
 */
const inkedBox = (cell: Uint8Array) => {
  const inked = [...Array(32 * 32).keys()].filter((i) => cell[i * 3] === 0);
  const columns = inked.map((i) => i % 32);
  return [Math.min(...columns), Math.max(...columns), inked[0] >> 5, inked[inked.length - 1] >> 5];
};

// 4 × 20 is enlarged by 24 / 20 = 1.2 to 5 × 24, which centring puts at column 13 and row 4.
test.each([
  [4, 20, [13, 17, 4, 27]],
  [30, 10, [3, 28, 11, 19]],
])('a glyph of %i × %i fills its part of the cell', (w, h, box) => {
  const ink = new Uint8Array(50 * 40).fill(1);
  expect(inkedBox(rulerDigitCell({ x0: 3, x1: 2 + w, y0: 5, y1: 4 + h }, { ink, w: 50, h: 40 }))).toEqual(
    box,
  );
});

test('only the ten digits compete, however many classes the model has', async () => {
  const num = { data: Float32Array.from([0, 0, 0, 5, 0, 0, 0, 0, 0, 0, 99, 99]), dims: [1, 12] };
  const model: ModelSession = { run: async () => ({ num }) };
  const [digit] = (await readDigitCells(model, [new Uint8Array(3072)])) ?? [];
  expect(digit.digit).toBe(3);
  expect(digit.sureness).toBeCloseTo(Math.exp(5) / (Math.exp(5) + 9));
});

// An empty list returns before the model is run, so even a broken one gives `[]`.
test('a failed run is no reading, and no cells need none', async () => {
  const broken: ModelSession = { run: () => Promise.reject(new Error('out of memory')) };
  expect(await readDigitCells(broken, [])).toEqual([]);
  expect(await readDigitCells(broken, [new Uint8Array(3072)])).toBeNull();
});
