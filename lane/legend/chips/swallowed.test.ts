/*
 * Checks how a lattice gives up rows that lie on colour chips, from plain numbers up to a painted
 * picture. `rowsAbove` gets a hand-made strip, while `endAboveChips` searches real pixels with a
 * stubbed reading model. `mergeStripRows` gets two strips that overlap in part.
 */
import { expect, test } from 'vitest';
import { readingModel } from '../../cells/testing.ts';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { testContext } from '../../core/testing.ts';
import { paint, WHITE } from '../../lattice/testing.ts';
import type { ChipRow } from './find-strip.ts';
import { mergeStripRows } from './merge-strips.ts';
import { endAboveChips, rowsAbove } from './swallowed.ts';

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

// The lattice ends at 800. Chips from 740 on cover rows 37 to 39 in full, so 37 are left; from 791
// on they cover 9 of the last row's 20 pixels, one short of the half that removes it.
test.each([
  ['three rows', 740, 37],
  ['less than half of a row', 791, 40],
])('chips that cover %s of a lattice', (_, by0, left) => {
  const loc = { originX: 0, originY: 0, pitchX: 20, pitchY: 20, cols: 40, rows: 40 };
  expect(rowsAbove(loc, strip({ ...row(by0, 4), by1: 805 }))).toBe(left);
});

const COLOURS = ['A4', 'C5', 'F5', 'F1', 'D7'].map((code) => MARD.get(code) as Rgb);

/** Blocks with print in them from the last of 15 rows on, with white between them. */
const blocks = paint(420, 400, (x, y) => {
  // The last row spans 280 to 299, so blocks 24 pixels high cover it and stick out below.
  const [across, down] = [x % 80, y - 280];
  if (down < 0 || down > 23 || across < 20 || across >= 60) return WHITE;
  const isPrint = across >= 34 && across < 46 && down >= 8 && down < 15;
  return isPrint ? [0, 0, 0] : COLOURS[Math.floor(x / 80) % COLOURS.length];
});

test.each([
  ['chips is cut off', 0.99, {}, 14],
  ['beads stays, since its codes can be read', 0.01, {}, 15],
  ['beads stays, since rulers or a title count it', 0.99, { isCounted: true }, 15],
  ['beads stays, since lines end with it without a doubt', 0.99, { isSure: true }, 15],
])('a last row of %s', async (_, blank, proof, rows) => {
  const loc = { originX: 0, originY: 0, pitchX: 20, pitchY: 20, cols: 21, rows: 15, ...proof };
  const model = readingModel(() => ({ code: 'A4', blank }));
  const found = await endAboveChips(testContext(), model, blocks, loc);
  expect(found.loc.rows).toBe(rows);
  expect(found.chips !== null).toBe(rows < loc.rows);
});

// The rows at 100 and 111 share 9 of 20 pixels and become one; those at 188 and 200 share 8 and
// stay apart.
test('a row of chips that two searches found counts once, with the chips of the better one', () => {
  const merged = mergeStripRows(strip(row(100, 4), row(200, 5)), strip(row(111, 6), row(188, 4)));
  expect(merged?.rows.map(({ by0, chips }) => [by0, chips.length])).toEqual([
    [111, 6],
    [188, 4],
    [200, 5],
  ]);
  expect(merged?.chipCount).toBe(15);
});
