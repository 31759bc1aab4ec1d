/*
 * Checks the plan's arithmetic, the choice of bead and substitutes, the colour distance and the
 * rounding to packs. Patterns and stocks are small and made by hand, while the beads come from the
 * real palette, so colours are looked up by code and not written out.
 */
import { expect, test } from 'vitest';
import type { ColorMap } from '../../pattern/types.ts';
import { getBead } from '../beads.ts';
import { buildBeadPlan, inPacks, suggestSubstitutes, weightedDistance } from './bead-plan.ts';

/**
 * Keyed by hex, so two entries of one colour would leave only the later one.
 */
const colours = (...entries: [name: string, hex: string, count: number][]): ColorMap =>
  new Map(entries.map(([name, hex, count]) => [hex, { name, hex, count }]));

const hexOf = (code: string) => getBead(`mard-${code}`)?.hex as string;
/**
 * Takes full bead ids but lists bare codes; a code that is not listed counts 0.
 */
const stock = (amounts: Record<string, number>) => (id: string) => amounts[id.replace('mard-', '')] ?? 0;

test('a plan says what a pattern takes, what is there and what is missing', () => {
  // B9 in lower case must still find its bead, D3 with a count of 0 appears nowhere, and #123456
  // matches no bead.
  const pattern = colours(
    ['A1', hexOf('A1'), 100],
    ['B9', hexOf('B9').toLowerCase(), 10],
    ['C2', hexOf('C2'), 5],
    ['D3', hexOf('D3'), 0],
    ['', '#123456', 7],
  );
  const plan = buildBeadPlan(pattern, stock({ A1: 100, B9: -5, C2: 8 }));
  expect(plan.rows.map(({ bead, remain, gap }) => [bead.code, remain, gap])).toEqual([
    ['A1', 0, 0],
    ['B9', -15, 15],
    ['C2', 3, 0],
  ]);
  expect(plan.short.map(({ bead }) => bead.code)).toEqual(['B9']);
  expect(plan.unmapped.map(({ hex }) => hex)).toEqual(['#123456']);
  // The need is 100 + 10 + 5, without the 7 unmatched. Covered is 100 - 5 + 5 = 100, and with the
  // gap of 15 that makes 115 again.
  expect(plan).toMatchObject({ totalNeed: 115, coveredOnHand: 100, totalGap: 15 });
});

test('of two beads of one colour the pattern means the one it names', () => {
  const planned = (name: string) =>
    buildBeadPlan(colours([name, '#FFEBFA', 1]), stock({})).rows.map(({ bead }) => bead.code);
  // P01 names no bead of this colour, so the lookup falls back to the hex and finds R11.
  expect([planned('Q4'), planned('R11'), planned('P01')]).toEqual([['Q4'], ['R11'], ['R11']]);
});

test('substitutes are the nearest colours that hold at least the gap', () => {
  const red = colours(['F5', hexOf('F5'), 50]);
  const substitutes = (amounts: Record<string, number>) => {
    const onHand = stock(amounts);
    return suggestSubstitutes(buildBeadPlan(red, onHand).rows[0], onHand).map(({ bead }) => bead.code);
  };
  const far = { C2: 900, H7: 900, A1: 900 };
  // 50 needed less 10 on hand leaves a gap of 40: F2 just fills it, F8 with 39 does not.
  const near = { F5: 10, F2: 40, F8: 39 };
  expect(substitutes({ ...far, ...near })).toHaveLength(3);
  expect(substitutes({ ...far, ...near })[0]).toBe('F2');
  expect(substitutes({ F5: 10, F2: 39 })).toEqual([]);
});

test.each([
  ['#000000', '#FFFFFF', 764.83],
  ['#FF0000', '#000000', 403.03],
])('%s and %s lie %d apart', (one, other, distance) => {
  // For black and white the mean red is 127.5, so the weights are about 2.5, 4 and 2.5, and the
  // root of 9 × 255² is close to 765.
  expect(weightedDistance(one, other)).toBeCloseTo(distance, 2);
});

test('beads are bought in whole packs', () => {
  expect([40, 500, 501].map((gap) => inPacks(gap, 500))).toEqual([500, 500, 1000]);
});
