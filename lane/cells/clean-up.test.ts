import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { testContext } from '../core/testing.ts';
import type { CellCodes, CellRead } from './cell-codes.ts';
import { purgeEdges, purgeNoise, recodeByColour } from './clean-up.ts';
import { agreeByColour } from './consensus.ts';
import { isNamedBeneath, trimLegend } from './legend-trim.ts';
import { cellMedian } from './patch.ts';
import { emptyCell } from './testing.ts';

/** A finished read of runs of equal cells: code, colour, how many. */
function readOf(cols: number, ...runs: [string | null, Rgb, number][]): CellRead {
  const cells = runs.flatMap(([, colour, count]) => Array(count).fill(emptyCell(colour)));
  const codes: CellCodes = runs.flatMap(([code, , count]) => Array(count).fill(code));
  return { cells, cols, medians: cells.map(cellMedian), readList: [], codes, logits: null, blanked: [] };
}

test.each([
  [59, 177, 12, 'G8'],
  [59, 176, 12, 'H3'],
  [59, 177, 13, 'H3'],
  [60, 200, 12, 'H3'],
])('%i cells at colour distance %3$i from %i others: %4$s', (small, large, apart, expected) => {
  const read = readOf(20, ['H3', [100 + apart, 100, 100], small], ['G08', [100, 100, 100], large]);
  recodeByColour(read);
  expect(read.codes[0]).toBe(expected);
});

test('a single bead takes the code of the many that share its colour', () => {
  const read = readOf(20, ['A1', [200, 0, 0], 70], ['A1', [0, 0, 200], 1], ['B02', [0, 0, 205], 70]);
  recodeByColour(read);
  expect(read.codes.slice(69, 72)).toEqual(['A1', 'B2', 'B02']);
});

test('noise of several codes in one colour is emptied, unless a real bead has that colour', () => {
  const noise: [string, Rgb, number][] = [
    ['C1', [90, 90, 90], 3],
    ['D2', [92, 90, 90], 3],
  ];
  const read = readOf(20, ['A1', [200, 0, 0], 70], ...noise);
  purgeNoise(read);
  expect(read.codes.slice(70)).toEqual(Array(6).fill(null));
  const likeBeads = readOf(20, ['A1', [90, 105, 90], 70], ...noise);
  purgeNoise(likeBeads);
  expect(likeBeads.codes).not.toContain(null);
  const alone = readOf(20, ['A1', [200, 0, 0], 70], noise[0]);
  purgeNoise(alone);
  expect(alone.codes).not.toContain(null);
});

test('a ruler’s numbers read as beads are emptied at the edge, the same colour inside stays', () => {
  const read = readOf(
    10,
    ['A1', [250, 250, 250], 1],
    ['A1', [200, 0, 0], 20],
    ['A1', [250, 250, 250], 1],
    ['A1', [200, 0, 0], 28],
  );
  purgeEdges(testContext(), read);
  expect([read.codes[0], read.codes[21]]).toEqual([null, 'A1']);
});

/** A grid of 10 columns from one letter per row: "#" full, "2" two codes of its own, "9" nine, "=" two beads, "." empty. */
const grid = (rows: string): CellCodes =>
  [...rows].flatMap((row, y) =>
    Array.from({ length: 10 }, (_, x) => {
      if (row === '#' || (row === '=' && x < 2)) return 'A1';
      return x < Number(row) ? `${'BCDEFGHMP'[x]}${y}` : null;
    }),
  );

test.each([
  ['a legend below an empty row goes', `${'#'.repeat(26)}.222`, 26],
  ['a legend of 24 rows goes', `${'#'.repeat(35)}.${'2'.repeat(24)}`, 35],
  ['25 rows are no legend', `${'#'.repeat(34)}.${'2'.repeat(25)}`, 60],
  ['a blank first row is part of the pattern', `.${'#'.repeat(19)}`, 20],
  ['a gap in the upper half is part of the picture', `${'#'.repeat(10)}.${'2'.repeat(19)}`, 30],
  ['a gap of two rows is part of the picture', `${'#'.repeat(25)}..222`, 30],
  ['many beads below a gap are part of the picture', `${'#'.repeat(20)}.${'#'.repeat(9)}`, 30],
  ['a foot of few beads below a gap is part of the picture', `${'#'.repeat(26)}.===`, 30],
  ['a foot of few of the picture’s codes is part of it', `${'#'.repeat(26)}9.22`, 30],
  ['an empty last row stays', `${'#'.repeat(29)}.`, 30],
  ['one row below a gap is no legend', `${'#'.repeat(28)}.2`, 30],
])('%s', (_, rows, kept) => {
  const codes = grid(rows);
  const trim = trimLegend(testContext(), codes, 10, rows.length);
  expect(trim.rows).toBe(kept);
  if (kept === rows.length) expect(trim).toEqual({ codes, rows: kept, trimmed: 0 });
  else
    expect(trim).toEqual({
      codes: codes.slice(0, kept * 10),
      rows: kept,
      trimmed: rows.length - kept,
      filled: kept * 10,
    });
});

test('a grid whose codes are nearly all named by the chips beneath it holds no legend', () => {
  const codes = ['A1', 'A2', null, 'A3', 'A1', 'A4'];
  expect([null, { chipCount: 2 }, { chipCount: 3 }].map((chips) => isNamedBeneath(chips, codes))).toEqual([
    false,
    false,
    true,
  ]);
});

test('a spray of misread codes becomes the majority of its colour', () => {
  const spray = Array.from({ length: 45 }, (_, i): [string, Rgb, number] => [
    `A${i}`,
    [i * 5, 255 - i * 5, 0],
    1,
  ]);
  const read = readOf(
    20,
    ...spray,
    ['H02', [90, 90, 200], 5],
    ['E4', [95, 90, 200], 5],
    ['H2', [90, 90, 200], 1],
  );
  expect(agreeByColour(testContext(), read.codes, read.cells)).toMatchObject({ uniqBefore: 47 });
  expect(read.codes.slice(45)).toEqual([
    'H02',
    'H02',
    'H02',
    'H02',
    'H02',
    'H2',
    'H2',
    'H2',
    'H2',
    'H2',
    'H2',
  ]);
  const sound = readOf(20, ...spray, ['H2', [90, 90, 200], 978]);
  expect(agreeByColour(testContext(), sound.codes, sound.cells)).toBeNull();
});
