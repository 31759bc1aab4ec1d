/*
 * Checks the reading of charts both whole and in parts: one generated chart goes through
 * `readByHand`, while the legend's text, the mending of codes and the merging of rare colours are
 * tried alone on small made-up input.
 */
import { expect, test } from 'vitest';
import { testCharts } from '../../../training/charts/test-charts.ts';
import { onPage } from './by-hand.bench.ts';
import { mergeRareColours } from './few-colours.ts';
import { mendedCode, quantitiesIn } from './legend-text.ts';
import { CHART_BEADS } from './palette.ts';
import { readByHand } from './read.ts';

test('a drawn chart is read with its white beads, and its key says how many there are', () => {
  const [chart] = testCharts(1, 'clean', 1);
  const { grid, declared } = readByHand(onPage(chart));
  expect(grid).toEqual(chart.truth.codes);
  expect(declared.size).toBeGreaterThan(5);
  const counts = chart.truth.legend.map(({ code, count }) => [code, count]);
  // What was declared must be part of the truth: a quantity left out passes, a wrong one fails.
  expect(Object.fromEntries(counts)).toMatchObject(Object.fromEntries(declared));
});

// In the last row C2 is dropped for its quantity of 0, and A1O, though mended to A10, has no
// number after it.
test.each([
  ['C21 186 H2 43', { C21: 186, H2: 43 }],
  ['C21186H243', { C21: 186, H2: 43 }],
  // Longer codes come first only where no gap says otherwise.
  ['C2 186 H2 12', { C2: 186, H2: 12 }],
  ['A1O x C2 0 H21 7', { H21: 7 }],
])('quantities in "%s"', (text, expected) => {
  expect(Object.fromEntries(quantitiesIn(text, new Set(['C2', 'C21', 'H2', 'H21', 'A10'])))).toEqual(
    expected,
  );
});

test('a code with one doubtful glyph is mended only where that leaves no choice', () => {
  expect(mendedCode('A1O', new Set(['A10']))).toBe('A10');
  expect(mendedCode('O1', new Set(['D1', 'Q1']))).toBeNull();
});

test('with too many colours the rare ones join each other, but for those whose code was read', () => {
  // Three cells for each of 25 colours, of which only the first counts as read; the merge changes
  // them in place.
  const cells = CHART_BEADS.slice(0, 25).flatMap((bead, i) =>
    Array.from({ length: 3 }, () => ({ bead, isVoted: i === 0 })),
  );
  mergeRareColours(cells, 20);
  expect(new Set(cells.map(({ bead }) => bead)).size).toBeLessThanOrEqual(20);
  expect(cells.filter(({ isVoted }) => isVoted).every(({ bead }) => bead === CHART_BEADS[0])).toBe(true);
});
