/*
 * Runs settleKey on small made-up runs and checks the key and answer it leaves behind. The helper
 * keyOf turns a plain map of quantities into a legend, passes it through settleKey and flattens
 * the declared quantities so that they compare as plain objects. The later tests hand in beads
 * instead of, or beside, a legend, to cover codes that only cells show.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { testContext } from '../../core/testing.ts';
import type { TitleSpec } from '../../text/title.ts';
import { testRun } from '../testing.ts';
import { settleKey } from './key.ts';

const title = (colors: number | null, total: number): TitleSpec => ({
  cols: null,
  rows: null,
  colors,
  total,
});

/**
 * Whatever stands in `more` replaces the run's defaults, a whole legend included.
 */
async function keyOf(quantities: Record<string, number | null>, more: Parameters<typeof testRun>[0] = {}) {
  const pairs = Object.fromEntries(Object.entries(quantities).map(([code, qty]) => [code, { qty, conf: 1 }]));
  const run = testRun({ legend: { pairs, codeToks: Object.keys(quantities) }, ...more });
  settleKey(testContext(), run);
  return { ...run.key, declared: Object.fromEntries(run.key.declared), answer: run.answer };
}

const FIVE = { A1: 40, B2: 30, C3: 20, D4: 5, E5: null };

test('a single missing quantity follows from the title, more than one don’t', async () => {
  expect(await keyOf(FIVE, { title: title(5, 100) })).toMatchObject({
    declared: { E5: 5 },
    unverified: [],
    sum: 100,
  });
  // The other four sum to 95, more than the title's 80, so nothing is left for E5 and it stays
  // unverified.
  expect(await keyOf(FIVE, { title: title(5, 80) })).toMatchObject({ unverified: ['E5'], sum: 95 });
  expect((await keyOf({ ...FIVE, D4: null }, { title: title(5, 100) })).unverified).toEqual(['D4', 'E5']);
});

test('codes are one however they were written', async () => {
  // A01 and A1 become the same code and the later entry wins, so the sum is 30 + 5, not 47.
  expect(await keyOf({ A01: 12, A1: 30, B2: 5 })).toMatchObject({ declared: { A1: 30, B2: 5 }, sum: 35 });
});

test.each([
  ['a single code', { A1: 4 }, {}],
  [
    'more colours than the title has',
    { A1: 4, B2: 5, C3: 6 },
    { title: title(2, 15), options: { prepareOnly: true } },
  ],
  ['a code without its quantity', { A1: 4, B2: 5 }, { legendOf: ['A1', 'B2', 'C3'] }],
])('%s ends the attempt', async (_, quantities, { legendOf, ...more }: Record<string, unknown>) => {
  const pairs = Object.fromEntries(Object.entries(quantities).map(([code, qty]) => [code, { qty, conf: 1 }]));
  // Three codes seen but only two with pairs make the legend incomplete.
  const legend = legendOf ? { legend: { pairs, codeToks: legendOf as string[] } } : {};
  expect((await keyOf(quantities, { ...more, ...legend })).answer).toBeNull();
});

const bucket = (code: string, count: number, colour: Rgb) =>
  [code, { code, cells: new Array<number>(count).fill(0), colour }] as const;

test('a single code that its beads show is the whole key', async () => {
  const { codes, answer } = await keyOf({}, { beads: new Map([bucket('F5', 60, [220, 30, 40])]) });
  expect([[...codes], answer]).toEqual([['F5'], undefined]);
});

test('a code that only cells show is taken for a misread one where a look-alike’s quantity misses as many', async () => {
  const beads = new Map([
    bucket('G4', 28, [224, 179, 132]),
    bucket('C4', 30, [222, 178, 133]),
    bucket('H7', 9, [0, 0, 0]),
  ]);
  // G4 declares 58 but has 28 cells; the 30 missing are just what C4 shows.
  const key = await keyOf({ G4: 58, A1: 20 }, { beads });
  expect([...key.codes]).toEqual(['G4', 'A1', 'H7']);
});
