/*
 * Runs readAsExpected and readAsCount on lines whose chanceOf looks up a fixed table, so that the
 * outcome hangs on thresholds and counts, not on a model.
 */
import { expect, test } from 'vitest';
import { readAsCount, readAsExpected } from './expected-print.ts';
import type { Wording } from './wording.ts';

const line = (text: string, chances: Record<string, number>): Wording => ({
  text,
  sure: 0.4,
  // A text missing from the table gets 0, which can't win even where the least chance asked for is
  // 0.
  chanceOf: (other) => chances[other] ?? 0,
  on: null,
  x0: 0,
  x1: 60,
  y0: 0,
  y1: 12,
});

// The first line names B9, so only H16 with 973 is tried: 0.003 is enough, as a code with its
// count needs just 0.001.
test.each([
  ['the colour that no line names, with its count', 'H416 x973', { 'H16 x973': 0.003 }, 'H16 x973'],
  ['no colour with another count', 'H416 x973', { 'H16 x97': 0.2 }, 'H416 x973'],
  ['no colour that another line names', 'H416 x973', { 'B9 x5': 0.3 }, 'H416 x973'],
])('an unclear line says %s', (_, text, chances, said) => {
  const counts = new Map([
    ['B9', 5],
    ['H16', 973],
  ]);
  const read = readAsExpected([line('B9 x5', {}), line(text, chances)], counts);
  expect(read.map((wording) => wording.text)).toEqual(['B9 x5', said]);
});

test.each([
  ['its count, hardly legible', 'B36', { '836': 0.005 }, '836'],
  ['its count, with the code', '?', { 'H7 (836)': 0.1 }, 'H7 (836)'],
  ['another number that was read better', '886', { '836': 0.02 }, '886'],
])('where a colour has its quantity stands %s', (_, text, chances, said) => {
  expect(readAsCount(line(text, chances), 'H7', 836).text).toBe(said);
});
