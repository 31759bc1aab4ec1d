/*
 * Checks the final reckoning of a chart: how a quantity with a digit too many is repaired and how
 * many unread cells are tolerated. answerTo builds a chart of a single row and hands back what
 * balance leaves in the run.
 */
import { expect, test } from 'vitest';
import { testContext } from '../../core/testing.ts';
import type { LaneFullResult } from '../result.ts';
import type { CellsRead } from '../state.ts';
import { testRun } from '../testing.ts';
import { balance } from './balance.ts';

/** The answer to a chart of so many cells of each code, the rest empty but for some that nobody could read. */
function answerTo(
  counts: Record<string, number>,
  declared: Record<string, number>,
  total: number,
  unread = 0,
) {
  const read = Object.entries(counts).flatMap(([code, count]) => new Array<string | null>(count).fill(code));
  // `total` must be at least the number of read cells, or the array length is negative and this
  // throws.
  const codes = [...read, ...new Array<null>(total - read.length).fill(null)];
  const cells: CellsRead = {
    codes,
    confs: new Float32Array(total),
    blanks: new Set([...codes.keys()].slice(read.length + unread)),
    route: 'vozazo',
    byColour: null,
  };
  const lattice = { originX: 0, originY: 0, pitchX: 10, pitchY: 10, cols: total, rows: 1 };
  const run = testRun({
    cells,
    choice: { ...lattice, tag: 'locate', ring: 1 },
    key: {
      ...testRun().key,
      codes: new Set(Object.keys(declared)),
      declared: new Map(Object.entries(declared)),
    },
  });
  balance(testContext(), run);
  return run.answer as LaneFullResult | null;
}

// 2150 + 300 = 2450 is more than 2000 cells. K4 exceeds its 160 cells by 1990, and 150 is only 10
// off, so the 2 goes.
test('a quantity that can’t be right loses the digit read too much', () => {
  const answer = answerTo({ K4: 160, A1: 300 }, { K4: 2150, A1: 300 }, 2000);
  expect(answer).toMatchObject({ legend: { K4: 150, A1: 300 }, legendUnverified: ['K4'] });
  expect(answer?.conservation).toMatchObject({ diffSum: 10, consistent: false });
});

// The limit itself still passes: 100 of 1000 leaves 1000 - 500 - 100 = 400 blanks, and 101 is
// given up.
test('a chart of which more than a tenth is illegible is given up', () => {
  const counts = { A1: 500 };
  expect(answerTo(counts, counts, 1000, 100)).toMatchObject({ unreadN: 100, blankN: 400 });
  expect(answerTo(counts, counts, 1000, 101)).toBeNull();
});
