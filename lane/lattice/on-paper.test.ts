import { expect, test } from 'vitest';
import type { ModelSession } from '../core/sessions.ts';
import { GC, GR } from './features.ts';
import { judgeOnPaper } from './on-paper.ts';
import { paint } from './testing.ts';

const CELL = 20;
const [COLUMNS, ROWS] = [9, 6];
const cells = (count: number) => ({ pitch: CELL, origin: 0, count });

/** Scores cells by how red they are, but those at the edge of what it is shown as no chart's. */
const shy: ModelSession = {
  async run({ feat: { data } }) {
    const [red, shown] = [0, 7].map((channel) => data.subarray(channel * GR * GC, (channel + 1) * GR * GC));
    const isInside = (i: number) => [-GC, -1, 1, GC].every((step) => shown[i + step] > 0);
    return { mask: { data: red.map((value, i) => (isInside(i) ? value : -1)), dims: [1, GR, GC] } };
  },
};

test('a chart that fills its picture is judged to its last cells', async () => {
  const redOf = (column: number, row: number) => 20 * column + 5 * row;
  const picture = paint(COLUMNS * CELL, ROWS * CELL, (x, y) => [
    redOf(Math.floor(x / CELL), Math.floor(y / CELL)),
    90,
    90,
  ]);
  const mask = await judgeOnPaper(shy, picture, { X: cells(COLUMNS), Y: cells(ROWS) });
  for (const [column, row] of [
    [0, 0],
    [3, 2],
    [COLUMNS - 1, ROWS - 1],
  ])
    expect(mask[row * GC + column]).toBeCloseTo(redOf(column, row) / 255, 2);
});
