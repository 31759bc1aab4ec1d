/*
 * Checks how bars and grid cells become one legend, with made-up scores in place of a model's.
 * Each test builds bars from codes and a grid from counts, then compares the codes or quantities
 * that come out.
 */
import { expect, test } from 'vitest';
import { LETTERS } from '../../colour/codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import { testContext } from '../../core/testing.ts';
import { mergeStripBars, mergeStripGroups } from './merge.ts';
import { sureScores } from './read-items.ts';
import type { StripBar, StripLegend } from './read-strip.ts';

/** A bar whose print says these codes, the likeliest first. */
function bar(codes: string, more: Partial<StripBar> = {}): StripBar {
  const { letters, numbers } = sureScores(codes.split(' ')[0]);
  for (const [rank, code] of codes.split(' ').entries()) {
    const letter = LETTERS.indexOf(code[0]);
    // The max keeps a repeated letter at its first rank: "H2 H5" gives H 8, but the numbers 2 and
    // 5 get 8 and 7.
    letters[letter] = Math.max(letters[letter], 8 - rank);
    numbers[Number(code.slice(1))] = 8 - rank;
  }
  const place = { x0: 0, y0: 0, x1: 0, y1: 0 };
  return { printed: codes, quantity: null, colour: null, faintParts: 0, place, letters, numbers, ...more };
}

const cells = (counts: Record<string, number>) =>
  Object.entries(counts).flatMap(([code, count]) => Array<string>(count).fill(code));
/**
 * The 50 cells by default are just enough for a merge; a null legend shows as no keys.
 */
const keys = (
  bars: StripBar[],
  counts: Record<string, number> = { H1: 50 },
  anchors: Record<string, Rgb> = {},
) => Object.keys(mergeStripBars(testContext(), bars, cells(counts), new Map(Object.entries(anchors))) ?? {});

// One step of blue, 80 to 81, takes E8 beyond the largest distance allowed, so the print decides.
// F3 has the very colour but another letter.
test('a bar has the code of the grid cells in its colour, if its letter allows it', () => {
  const red = bar('E3', { colour: [200, 40, 40] });
  const others = [bar('A1'), bar('B2')];
  const grid = { E8: 60 };
  expect(keys([red, ...others], grid, { E8: [200, 40, 80] })).toContain('E8');
  expect(keys([red, ...others], grid, { E8: [200, 40, 81] })).toContain('E3');
  expect(keys([bar('F3', { colour: [200, 40, 40] }), ...others], grid, { E8: [200, 40, 40] })).toContain(
    'F3',
  );
});

// H2 leads in print, but its grey anchor rules it out for a white bar. Without an anchor nothing
// contradicts it.
test('a white bar takes no dark code of the grid', () => {
  const white = bar('H2 H5', { colour: [250, 250, 250] });
  expect(keys([white, bar('A1'), bar('B2')], { H2: 25, M9: 40 }, { H2: [90, 90, 90] })).toEqual([
    'H5',
    'A1',
    'B2',
  ]);
  expect(keys([white, bar('A1'), bar('B2')], { H2: 25, M9: 40 })).toEqual(['H2', 'A1', 'B2']);
});

test('numbers of one letter rise from bar to bar, as well as their print allows', () => {
  const bars = [bar('E6'), bar('E19 E17'), bar('E18')];
  // By print alone the numbers would be 6, 19, 18, so the middle bar falls back on its second
  // choice.
  expect(keys(bars)).toEqual(['E6', 'E17', 'E18']);
  // Between them one is known by its colour: then the order tells nothing.
  const known = bar('E17', { colour: [200, 40, 40] });
  expect(keys([bar('E19 E5'), known, bar('E18')], { E17: 60 }, { E17: [200, 40, 40] })).toContain('E19');
});

test('neighbours tell the letter of a bar whose print is too faint', () => {
  const faint = bar('D1 D21', { faintParts: 1 });
  // Only F lies between E and G, and 21 is the likely number with two digits. L and P have more
  // than one letter between them, so D1 stays.
  expect(keys([bar('E3'), faint, bar('G4')])).toEqual(['E3', 'F21', 'G4']);
  expect(keys([bar('L3'), faint, bar('P4')])).toEqual(['L3', 'D1', 'P4']);
});

test('quantities are those of the grid, then of the print; main colours without a bar need print that allows them', () => {
  const merge = (bars: StripBar[], counts: Record<string, number>) =>
    mergeStripBars(testContext(), bars, cells(counts), new Map());
  const bars = [bar('A1', { quantity: 118 }), bar('B2', { quantity: 35 }), bar('C3')];
  // The grid's 120 beats the printed 118, B2 keeps its print, and C3 without either counts 1. D9
  // has cells enough, but no bar's print allows it.
  expect(merge(bars, { A1: 120, D9: 60 })).toEqual({ A1: 120, B2: 35, C3: 1 });
  // One cell too few here, and one bar too few below.
  expect(merge(bars, { A1: 49 })).toBeNull();
  expect(merge(bars.slice(1), { A1: 120 })).toBeNull();
});

test('of a code in two rows of bars the first one counts', () => {
  const row = (quantity: number) => ({ barsRaw: [bar('H2', { quantity }), bar('A1'), bar('B2')] });
  const strip = { barGroups: [row(5), row(9)] } as StripLegend;
  expect(mergeStripGroups(testContext(), strip, cells({ M9: 60 }), new Map())?.H2).toBe(5);
});
