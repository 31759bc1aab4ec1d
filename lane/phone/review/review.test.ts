/*
 * Checks how a text reader's view of a chart's key corrects the key and the cells read by it. Each
 * test builds a small chart from lots of cells, opens a review on it through reviewOf and runs one
 * step, which changes the review in place. The expectations then read the review's key, codes and
 * report, so a step's effect on the key and on the cells can be told apart.
 */
import { expect, test } from 'vitest';
import { countCells } from '../../cells/cell-codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { testContext } from '../../core/testing.ts';
import { type Lot, readLots } from '../../corrections/testing.ts';
import { emptyLegend } from '../../legend/legend.ts';
import { purgeByColour } from './purge.ts';
import { reclaimCells } from './reclaim.ts';
import { addSeenKeys, openReview, reviewQuantities, type TextReview } from './review.ts';
import { takeOverKey } from './take-over.ts';

const ctx = testContext();
/**
 * The cast hides a code that MARD lacks, so use only codes it has.
 */
const bead = (code: string): Rgb => MARD.get(code) as Rgb;
/**
 * Giving a colour of its own makes cells whose code and colour disagree, as F15's do when they
 * carry F5's colour.
 */
const lot = (read: string, cells: number, colour = bead(read)): Lot => ({ read, cells, colour });
const image = { rgb: new Uint8Array(), w: 0, h: 0 };

/** A chart, its key with the codes whose quantity was printed, and what the text reader saw: quantity and confidence. */
function reviewOf(
  lots: Lot[],
  declared: Record<string, number>,
  printed: string[],
  seen: Record<string, [number, number]>,
): TextReview {
  const { codes, colours } = readLots(lots);
  const unverified = new Set(Object.keys(declared).filter((code) => !printed.includes(code)));
  // The legend and the chart get the same `declared` object. forgetDropped looks at the legend's,
  // so it must see what a step did to the review's.
  const legend = { ...emptyLegend(true), declared, unverified, printed: new Set(printed) };
  const pairs = Object.fromEntries(Object.entries(seen).map(([code, [qty, conf]]) => [code, { qty, conf }]));
  const strip = { rows: [], chipCount: 0, medTextH: 12 };
  const chart = { legend, declared, codes, colours, counts: countCells(codes), image, strip };
  // openReview gives null when no pair has a usable code, and the cast hides that: `seen` needs at
  // least one.
  return openReview(chart, { pairs, codeToks: Object.keys(pairs) }) as TextReview;
}

// H07 becomes H7 and agrees. C5 isn't printed, so 0.8 passes 0.75. A4 has 41 cells, which allows a
// difference of 3: 40 fits and 52 doesn't, so even 0.99 is overruled. D9 has no cells to bear it
// out, but 0.85 is below the 0.9 that a printed quantity asks. B8's 0.7 is below 0.75.
test('quantities follow a sure reading, but for printed ones that the grid bears out', () => {
  const review = reviewOf(
    [lot('A4', 41), lot('B8', 41)],
    { H7: 12, C5: 40, A4: 40, B8: 40, D9: 40 },
    ['A4', 'D9'],
    { H07: [12, 0.8], C5: [44, 0.8], A4: [52, 0.99], D9: [52, 0.85], B8: [52, 0.7] },
  );
  reviewQuantities(review);
  expect(review.declared).toEqual({ H7: 12, C5: 44, A4: 40, B8: 40, D9: 40 });
  expect([...review.legend.unverified]).toEqual(['B8']);
  expect(review.report).toMatchObject({
    changed: { C5: '40→44' },
    conflicts: ['D9:40≠52@0.85', 'B8:40≠52@0.70'],
    gridVeto: ['A4:40(格41证)≠52'],
  });
});

// Four pairs stay within the cap of ceil(1.5 × 3) = 5. H21 is held back because H2 is in the key
// and wasn't read, D9 because 0.6 is below 0.75.
test('codes that only the text reader saw join the key, unless they are one of its codes and a stroke', () => {
  const seen = { A4: [9, 0.9], H21: [5, 0.9], C5: [7, 0.9], D9: [3, 0.6] } as Record<
    string,
    [number, number]
  >;
  const review = reviewOf([lot('A4', 9)], { A4: 9, H2: 5, B8: 4 }, [], seen);
  addSeenKeys(ctx, review);
  expect(review.declared).toEqual({ A4: 9, H2: 5, B8: 4, C5: 7 });
});

// G13 has 8 cells in a colour of its own and is rescued. F15's 6 cells have F5's colour, so F5
// explains them and F15 goes.
test('codes that nothing else explains stay in a key made of the text reader’s', () => {
  const seen = Object.fromEntries(
    ['A4', 'B8', 'C10', 'D15', 'F5'].map((code): [string, [number, number]] => [code, [20, 0.95]]),
  );
  const lots = [...Object.keys(seen).map((code) => lot(code, 20)), lot('G13', 8), lot('F15', 6, bead('F5'))];
  const declared = { A4: 20, B8: 20, C10: 20, D15: 20, F5: 20, G13: 8, F15: 6 };
  const review = reviewOf(lots, declared, [], seen);
  takeOverKey(ctx, review);
  expect(Object.keys(review.declared)).toEqual([...Object.keys(seen), 'G13']);
});

test('a code that the text reader missed joins the one whose colour it has', () => {
  const seen = { A4: [9, 0.9], B8: [9, 0.9], F5: [9, 0.9] } as Record<string, [number, number]>;
  const lots = [lot('A4', 9), lot('B8', 9), lot('F5', 9), lot('F15', 12, bead('F5')), lot('C10', 5)];
  const review = reviewOf(lots, { A4: 9, B8: 9, F5: 9, F15: 12, C10: 5 }, [], seen);
  purgeByColour(ctx, review);
  // F15's 12 cells are added to F5's 9. C10 wasn't seen either, but keeps its cells.
  expect(Object.fromEntries(countCells(review.codes))).toEqual({ A4: 9, B8: 9, F5: 21, C10: 5 });
  expect(Object.keys(review.declared)).toEqual(['A4', 'B8', 'F5', 'C10']);
});

test('cells outside the printed codes take the one that they look like; those like none are emptied', () => {
  const lots = [lot('A4', 40), lot('B8', 40), lot('F15', 6, bead('A4')), lot('C10', 3, [90, 20, 200])];
  const review = reviewOf(lots, { A4: 46, B8: 40 }, ['A4', 'B8'], { A4: [46, 0.9] });
  Object.assign(review.legend, { blockOf: { A4: bead('A4'), B8: bead('B8') } });
  // The 3 matches C10's emptied cells; the six that go from F15 to A4 aren't in it.
  expect(reclaimCells(testContext({ LEG_RECLAIM: '1' }), review)).toBe(3);
  expect(Object.fromEntries(countCells(review.codes))).toEqual({ A4: 46, B8: 40 });
});

test('cells in their own bead’s colour stay, though their code left the key during the review', () => {
  const lots = [lot('A4', 40), lot('B8', 40), lot('F5', 3)];
  const review = reviewOf(lots, { A4: 40, B8: 40, F5: 3 }, ['A4', 'B8'], { A4: [40, 0.9] });
  Object.assign(review.legend, { blockOf: { A4: bead('A4'), B8: bead('B8') } });
  // Deleted only after the review was opened, so `written` still knows F5.
  delete review.declared.F5;
  expect(reclaimCells(testContext({ LEG_RECLAIM: '1' }), review)).toBe(0);
  expect(countCells(review.codes).get('F5')).toBe(3);
});
