import { expect, test } from 'vitest';
import type { ModelSession } from '../core/sessions.ts';
import { CHANNELS, GC, GR } from './features.ts';
import { judgeMirrored } from './mirrored-looks.ts';

const RED = 0;
const [COLUMNS, ROWS] = [5, 4];
const cells = (count: number) => ({ pitch: 20, origin: 0, count });

/** Believes red cells to be the chart's, but any cell the more the further right and down it sees it. */
const biased: ModelSession = {
  async run({ feat: { data, dims } }) {
    const [, , rows, columns] = dims;
    const scores = (count: number, redOf: (line: number) => number) => ({
      data: Float32Array.from({ length: count }, (_, line) => redOf(line) + line),
      dims: [1, count],
    });
    return {
      col_logits: scores(columns, (x) => data[RED * rows * columns + x]),
      row_logits: scores(rows, (y) => data[RED * rows * columns + y * columns]),
    };
  },
};

test('cells are judged by what they hold, whatever the model thinks of their place', async () => {
  const features = new Float32Array(CHANNELS * GR * GC);
  // Red grows by column and by row, alike on opposite sides, so that each mirrored look sees the same.
  const red = (x: number, y: number) => 10 * Math.min(x, COLUMNS - 1 - x) + 40 * Math.min(y, ROWS - 1 - y);
  for (let y = 0; y < ROWS; y++) for (let x = 0; x < COLUMNS; x++) features[y * GC + x] = red(x, y);
  const mask = await judgeMirrored(biased, { X: cells(COLUMNS), Y: cells(ROWS) }, features);
  const at = (x: number, y: number) => mask[y * GC + x];
  expect([0, 1, 2, 3, 4].map((x) => at(x, 1))).toEqual([2, 12, 22, 12, 2]);
  expect([0, 1, 2, 3].map((y) => at(2, y))).toEqual([1.5, 22, 22, 1.5]);
  expect(at(COLUMNS, 0)).toBe(Number.NEGATIVE_INFINITY);
});
