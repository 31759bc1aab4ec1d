import { expect, test } from 'vitest';
import type { ChipRow } from './find-strip.ts';
import { mergeStripRows } from './merge-strips.ts';
import { rowsAbove } from './swallowed.ts';

const row = (by0: number, chips: number): ChipRow => ({
  by0,
  by1: by0 + 20,
  chips: Array.from({ length: chips }, (_, i) => [30 * i, 30 * i + 25, 0]),
});
const strip = (...rows: ChipRow[]) => ({
  rows,
  chipCount: rows.reduce((sum, { chips }) => sum + chips.length, 0),
  medTextH: 9,
});

test.each([
  ['three rows', 740, 37],
  ['less than half of a row', 791, 40],
])('chips that cover %s of a lattice', (_, by0, left) => {
  const loc = { originX: 0, originY: 0, pitchX: 20, pitchY: 20, cols: 40, rows: 40 };
  expect(rowsAbove(loc, strip({ ...row(by0, 4), by1: 805 }))).toBe(left);
});

test('a row of chips that two searches found counts once, with the chips of the better one', () => {
  const merged = mergeStripRows(strip(row(100, 4), row(200, 5)), strip(row(111, 6), row(188, 4)));
  expect(merged?.rows.map(({ by0, chips }) => [by0, chips.length])).toEqual([
    [111, 6],
    [188, 4],
    [200, 5],
  ]);
  expect(merged?.chipCount).toBe(15);
});
