/*
 * Checks how a chart's key and its grid correct each other, with quantities picked to fall just on
 * either side of a limit. Small builders turn counts per code into a flat list of cells and put
 * quantities into an otherwise empty legend state. The functions under test change legend or cells
 * in place, so a test builds its own input, makes the call and reads the same objects back. The
 * limits come from the settings of one shared context.
 */
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { emptyLegend, type Legend } from '../legend/legend.ts';
import { emptyJunk, sweepLeftovers } from './leftovers.ts';
import { addMissedColours, judgeQuantities, pruneKeys } from './plausible-keys.ts';
import { refreshQuantities } from './recount.ts';
import { readLots } from './testing.ts';

const ctx = testContext();
const keyOf = (declared: Legend) => ({ ...emptyLegend(true), declared });
const cellsOf = (counts: Record<string, number>) =>
  Object.entries(counts).flatMap(([code, count]) => Array<string>(count).fill(code));
/**
 * The first `withoutCells` codes are declared with 5 beads but get no cell; the others have
 * exactly their 5, so only the empty ones can be judged.
 */
const tenKeys = (withoutCells: number) => {
  const codes = Array.from({ length: 10 }, (_, i) => `A${i + 1}`);
  const counts = Object.fromEntries(codes.slice(withoutCells).map((code) => [code, 5]));
  return { legend: keyOf(Object.fromEntries(codes.map((code) => [code, 5]))), codes: cellsOf(counts) };
};

// Two empty keys of ten are few enough to be dropped. Three reach the share at which the grid
// itself is doubted, and a watermark rules out removal too, so there the keys stay and become
// unsure.
test.each([
  [2, false, { keys: 8, unsure: 0 }],
  [3, false, { keys: 10, unsure: 3 }],
  [2, true, { keys: 10, unsure: 2 }],
])('%i of 10 codes have no cell, watermarked: %s', (withoutCells, isWatermarked, { keys, unsure }) => {
  const { legend, codes } = tenKeys(withoutCells);
  judgeQuantities(ctx, codes, legend, isWatermarked);
  expect(Object.keys(legend.declared)).toHaveLength(keys);
  expect(legend.unverified.size).toBe(unsure);
});

test('quantities far from the number of cells are unsure, unless they were surely read', () => {
  // Against 100 cells each, 300 and 30 just pass while 301 and 29 don't. A5 and A6 would fail as
  // well, A6 for having no cell, but being printed exempts them.
  const legend = keyOf({ A1: 300, A2: 301, A3: 30, A4: 29, A5: 900, A6: 50 });
  for (const code of ['A5', 'A6']) legend.printed.add(code);
  judgeQuantities(ctx, cellsOf({ A1: 100, A2: 100, A3: 100, A4: 100, A5: 100 }), legend, false);
  expect([...legend.unverified]).toEqual(['A2', 'A4']);
  expect(legend.declared).toMatchObject({ A5: 900, A6: 50 });
});

test('counted quantities follow the cells once they are far off', () => {
  const legend = { A1: 100, A2: 100, A3: 100, A4: 100 };
  // The tolerance for 100 is max(4, ceil(12)) = 12: A1 is off by 12 and stays, A2 by 13 and
  // follows. A3 is excluded by the callback, and A4 has no cells to follow.
  refreshQuantities(legend, cellsOf({ A1: 112, A2: 113, A3: 200 }), (code) => code !== 'A3');
  expect(legend).toEqual({ A1: 100, A2: 113, A3: 100, A4: 100 });
});

test('codes that the key missed join it when their colour is that of their bead, or they are many', () => {
  const legend = keyOf({ A4: 50 });
  // D21 stays out despite its 200 cells, because an anchor of the wrong hue outweighs the count.
  // H7 has no anchor, so its 130 cells decide.
  const codes = cellsOf({ A4: 50, F5: 6, C5: 5, D21: 200, H7: 130 });
  const anchors = new Map([
    ['F5', [225, 45, 75]],
    ['D21', [30, 200, 40]],
  ] as const);
  addMissedColours(ctx, codes, legend, anchors);
  expect(legend.declared).toEqual({ A4: 50, F5: 6, H7: 130 });
});

test('small codes that a correction brought leave the key, and rare ones that nothing bears out', () => {
  const legend = keyOf({ A1: 1, A2: 8, A3: 9, R18: 20, R19: 20 });
  legend.origins = new Map([
    ['A1', 'legend'],
    ['A2', 'redecode'],
    ['A3', 'redecode'],
  ]);
  // Being listed is enough, even with a null quantity: R19 is read and has cells, whereas R18 has
  // only the cells.
  legend.read = new Map([['R19', null]]);
  pruneKeys(ctx, legend, cellsOf({ R18: 20, R19: 20 }));
  expect(Object.keys(legend.declared)).toEqual(['A1', 'A3', 'R19']);
});

test('stray misreadings take the code of their colour or are emptied; a bead that the key missed stays', () => {
  const [green, red] = [
    [80, 200, 90],
    [200, 40, 50],
  ] as const;
  const cells = readLots([
    { read: 'A4', cells: 50, colour: green },
    { read: 'A14', cells: 5, colour: green, doubt: ['A4', 1] },
    { read: 'B9', cells: 2, colour: red, doubt: ['A4', 1] },
    { read: 'F5', cells: 2, colour: red },
  ]);
  const legend = { A4: 50 };
  sweepLeftovers(ctx, cells, legend);
  emptyJunk(ctx, cells, legend, new Set());
  // Cells keep the order of the lots: 50 A4 and 5 former A14, then the two emptied B9, then F5.
  expect(cells.codes).toEqual([...Array(55).fill('A4'), null, null, 'F5', 'F5']);
  expect(legend).toEqual({ A4: 55 });
});
