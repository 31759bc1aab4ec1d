/*
 * Runs the corrections on small made-up charts, where the declared quantities and the cells read
 * disagree in a known way. Lots of cells get a read code, a colour and sometimes a rival code, and
 * the tests then compare the numbers of cells per code with what the key should explain.
 * Corrections change codes and legends in place, so the order of calls within a test matters and
 * charts aren't shared between tests.
 */
import { expect, test } from 'vitest';
import { countCells } from '../cells/cell-codes.ts';
import { emptyCell } from '../cells/testing.ts';
import type { Rgb } from '../colour/lab.ts';
import { MARD } from '../colour/mard.ts';
import { testContext } from '../core/testing.ts';
import { anchorColours } from './anchors.ts';
import { mergeByColour, passQuantities } from './arbitrate.ts';
import { alignWithKey } from './count-align.ts';
import { moveMinorities } from './cross-validate.ts';
import { mendByInk, polarityOf, profilesOf } from './ink-polarity.ts';
import { detectMisreadKeys, renameMisreadCells } from './misread-keys.ts';
import { dissolvePhantoms } from './phantom.ts';
import { redecodeWithinKey } from './redecode.ts';
import { remapToKey } from './remap.ts';
import { type Lot, readLots } from './testing.ts';

const ctx = testContext();
const bead = (code: string): Rgb => MARD.get(code) as Rgb;
/**
 * Without a colour of its own, a lot looks like the bead it was read as; passing another one makes
 * reading and colour disagree.
 */
const lot = (read: string, cells: number, colour = bead(read), doubt?: Lot['doubt']): Lot => ({
  read,
  cells,
  colour,
  ...(doubt && { doubt }),
});
const countsOf = (codes: (string | null)[]) => Object.fromEntries(countCells(codes));

test.each([
  ['105 cells are about the 100 declared', 105, { F15: 'F5' }],
  ['106 are not', 106, {}],
])('a key that no cell has was misread: %s', (_, cells, fixes) => {
  const { codes, colours } = readLots([lot('F5', cells), lot('A4', 200)]);
  expect(Object.fromEntries(detectMisreadKeys(codes, { F15: 100, A4: 200 }, colours))).toEqual(fixes);
});

test('where the cells have the declared bead’s colour, they were misread and not the key', () => {
  const { codes, colours } = readLots([lot('D14', 86, bead('G14')), lot('A4', 900)]);
  const legend = { G14: 86, A4: 900 };
  // Detection has to come first, while the cells still say D14: the remapping below rewrites them.
  expect(detectMisreadKeys(codes, legend, colours).size).toBe(0);
  expect(remapToKey(ctx, codes, legend, anchorColours(codes, colours)).moved).toBe(86);
  expect(countsOf(codes)).toEqual({ G14: 86, A4: 900 });
});

test('all cells of a colour that were misread alike have the declared code, however many they are', () => {
  const { codes, colours } = readLots([lot('D14', 86, bead('G14')), lot('F5', 40), lot('A4', 200)]);
  renameMisreadCells(codes, { G14: 86, F15: 40, A4: 200 }, colours);
  // F15 lacks exactly 40 cells, yet the 40 of F5 stay, since they have F5's own colour.
  expect(countsOf(codes)).toEqual({ G14: 86, F5: 40, A4: 200 });
});

test('cells outside the key take the declared code of their colour, unless they insist on their own', () => {
  const cells = readLots([
    lot('F5', 60),
    lot('A4', 60),
    lot('F15', 3, bead('F5'), ['F5', 2]),
    lot('F15', 3, bead('F5')),
    lot('B8', 4, bead('B8'), ['A4', 1]),
  ]);
  // Ten cells are outside the key. Three of F15 become F5, which makes 63; the other three and the
  // four of B8 stay, and B8's have their own bead's colour although their rival is the declared
  // A4.
  expect(redecodeWithinKey(ctx, cells, { F5: 63, A4: 60 })).toMatchObject({ changed: 3, appealed: 7 });
  expect(countsOf(cells.codes)).toEqual({ F5: 63, A4: 60, F15: 3, B8: 4 });
});

test('a code moves only as many cells as a declared one lacks, the first ones first', () => {
  const { codes, colours } = readLots([lot('F5', 94), lot('F15', 10, bead('F5'))]);
  remapToKey(ctx, codes, { F5: 100 }, anchorColours(codes, colours));
  // F5 has 94 of 100, so it takes six of the ten lookalikes, at indices 94 to 99, and the last
  // four stay F15.
  expect(codes.slice(94)).toEqual([...Array(6).fill('F5'), ...Array(4).fill('F15')]);
});

test('ink tells light print from dark, and a code has the ink that nearly all its cells have', () => {
  const printed = (light: number, dark: number) => {
    const cell = emptyCell([120, 120, 120]);
    // A pixel has three values, hence the factor. Dark ink starts at pixel 500, so up to 500 light
    // pixels don't overlap it.
    cell.fill(250, 0, light * 3);
    cell.fill(5, 1500, 1500 + dark * 3);
    return cell;
  };
  // The first cell is one pixel short of both the 30 light and the 40 dark ones that decide the
  // other two. With 30 light pixels, even 200 dark ones don't make a print dark.
  expect([printed(29, 39), printed(30, 200), printed(0, 40)].map(polarityOf)).toEqual([0, 1, -1]);
  const inks = (light: number, dark: number) => [...Array(light).fill(1), ...Array(dark).fill(-1)];
  // 19 of 20 is 95% and gives a profile; 18 of 19 is 94.7% and gives none.
  expect(profilesOf(Array(20).fill('F5'), inks(19, 1)).get('F5')).toBe(1);
  expect(profilesOf(Array(19).fill('F5'), inks(18, 1)).size).toBe(0);

  const codes = [...Array(40).fill('F5'), ...Array(20).fill('F7')];
  // Cell 39 is the odd one: read as F5 but printed dark, while the 39 before it are light and all
  // of F7 is dark. F7 also lacks one cell, 20 of 21.
  const cells = codes.map((_, i) => (i < 39 ? printed(60, 0) : printed(0, 60)));
  expect(mendByInk(ctx, codes, cells, { F5: 41, F7: 21 }).moved).toEqual({ 'F5→F7': 1 });
});

test('two beads read as one part by colour when the key lacks just as many of the other', async () => {
  const asTaken: Rgb = [139, 206, 252];
  const cells = readLots([
    lot('H8', 300, [125, 178, 236], ['H1', 4]),
    lot('H8', 200, asTaken, ['H1', 2]),
    lot('H1', 20, asTaken),
  ]);
  const legend = { H8: 300, H1: 220 };
  const chart = { ...cells, cells: [], legend, anchors: new Map(), printed: new Set<string>() };
  // H8 has 500 cells for 300 declared and H1 has 20 for 220, so the 200 cells of H8 with H1's
  // colour fit both differences.
  expect((await alignWithKey(ctx, chart, null)).moves).toEqual({ 'H8→H1': 200 });
  expect(countsOf(cells.codes)).toEqual(legend);
});

// Of 1000 cells, 25 are F5 and 22 are declared. With a total of 990 the excess is -10, and the
// change to 25 brings it to -7, a gain. With 1010 it would go from 10 to 13, so nothing is
// corrected. In the last row the quantity counts as printed and stays.
test.each<[total: number, printed: string[], fix: Record<string, string>]>([
  [990, [], { F5: '22→25' }],
  [1010, [], {}],
  [990, ['F5'], {}],
])('one misread digit is corrected when the total says so too: %j %j', async (total, printed, fix) => {
  const cells = readLots([lot('F5', 25), lot('A4', 975)]);
  const legend = { F5: 22, A4: total - 22 };
  // With no crops no surplus F5 is emptied, so all 25 are still counted when quantities are
  // corrected.
  const chart = { ...cells, cells: [], legend, anchors: new Map(), printed: new Set(printed) };
  expect((await alignWithKey(ctx, chart, null)).declFix).toEqual(fix);
});

test('beads whose print was cut off are known by their colour when just as many are missing', async () => {
  const cells = readLots([lot('F5', 80), lot('F5', 20), lot('A4', 50), lot('A4', 40)]);
  // Indices 80 to 99 lose F5 and those from 150 on lose A4, but their colours remain.
  cells.codes.fill(null, 80, 100).fill(null, 150);
  const legend = { F5: 100, A4: 60 };
  const chart = { ...cells, cells: [], legend, anchors: anchorColours(cells.codes, cells.colours) };
  const { fills } = await alignWithKey(ctx, { ...chart, printed: new Set(['F5', 'A4']) }, null);
  // F5 lacks 20 and 20 unread cells have its colour. A4 lacks only 10 where 40 look like it, so
  // none of those is filled.
  expect(fills).toEqual({ F5: 20 });
  expect(countsOf(cells.codes)).toEqual({ F5: 100, A4: 50 });
});

test('a code with cells of all colours gives them back; those that insist stay', () => {
  const many = ['F5', 'A4', 'C5', 'B8', 'D21'];
  const lots = many.map((code) => lot(code, 40));
  const scattered = many.map((code) => lot('H7', 6, bead(code), [code, 1]));
  const cells = readLots([...lots, ...scattered, lot('H7', 2, bead('F5'))]);
  const legend = { F5: 46, A4: 46, C5: 46, B8: 46, D21: 46, H7: 32 };
  // The five groups of six go back to their colours' codes. The two H7 without a rival stay though
  // they look like F5, so H7 isn't dropped and its quantity falls from 32 to 2.
  expect(dissolvePhantoms(ctx, cells, legend, new Set())).toMatchObject({ moved: 30, dropped: [] });
  expect(countsOf(cells.codes)).toEqual({ F5: 46, A4: 46, C5: 46, B8: 46, D21: 46, H7: 2 });
  expect(legend.H7).toBe(2);
});

test('a minority of another colour becomes the undeclared bead that has it, with its quantity', () => {
  // The block must differ from its bead by a measurable distance: with the bead's exact colour,
  // `hasMeasured` fails and nothing moves. C5 is needed too, as fewer than three declared codes
  // also end the search.
  const measured: Rgb = [bead('A4')[0] - 12, bead('A4')[1], bead('A4')[2]];
  const cells = readLots([lot('F5', 70), lot('F5', 20, bead('F8'), ['F8', 1]), lot('A4', 50), lot('C5', 50)]);
  const legend = { F5: 90, A4: 50, C5: 50 };
  moveMinorities(ctx, cells, legend, { A4: measured }, new Set());
  expect(legend).toEqual({ F5: 70, F8: 20, A4: 50, C5: 50 });
  expect(countsOf(cells.codes)).toEqual(legend);
});

// 18 of 20 is exactly the share of 0.9 that moves a whole code; 17 is 0.85.
test.each([
  ['18 of 20 votes move all', 18, 20, []],
  ['17 move none', 17, 0, []],
  ['none moves where key and grid agree', 20, 0, ['F5']],
])('colour outvotes a code: %s', (_, votes, moved, settled) => {
  const { codes, colours } = readLots([lot('F5', votes, bead('C5')), lot('F5', 20 - votes), lot('C5', 50)]);
  const legend = { F5: 430, C5: 12 };
  const found = mergeByColour(ctx, codes, legend, colours, new Set(settled));
  expect(found?.moved ?? 0).toBe(moved);
  if (found) passQuantities(legend, found, new Set());
  // The whole quantity of F5 follows, not just its 20 cells: 12 + 430 = 442, and F5, left with
  // none, leaves the key.
  expect(legend).toEqual(moved ? { C5: 442 } : { F5: 430, C5: 12 });
});
