/*
 * Checks which printed quantities a key takes over, which go to codes that it lacks, and which are
 * dropped. Each case sends readings through `settleQuantities` against the one `key`, whose
 * declared quantities and grid counts set the limits.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { testContext } from '../../core/testing.ts';
import type { ChipQuantity } from './quantity.ts';
import { settleQuantities } from './settle-quantities.ts';

/**
 * A sureness of 0.8 is enough to be believed but not to be trusted against the key, which takes
 * 0.9; a `sum` counts as wholly sure.
 */
const chip = (code: string, text: string, by: ChipQuantity['by'], more: Partial<ChipQuantity> = {}) => ({
  code,
  body: MARD.get(code) as Rgb,
  digits: [...text].map((digit) => ({ digit: Number(digit), sure: 0.8, likely: [] })),
  by,
  ...more,
});

/**
 * `H07` and `H7` must meet as one code. A4 is only in the grid, which shows 27 + 35 + 400 = 462
 * beads in all.
 */
const key = {
  declared: { F5: 27, H07: 35, M6: null },
  read: new Set(['F5', 'H7', 'M6']),
  counts: new Map([
    ['F5', 27],
    ['H7', 35],
    ['A4', 400],
  ]),
};

const settled = (...readings: ChipQuantity[]) => {
  const { adopted, orphans } = settleQuantities(testContext(), readings, key);
  // `orphans` appears only when there are some, so the other cases can leave it out.
  return { ...Object.fromEntries(adopted), ...(orphans.size && { orphans: Object.fromEntries(orphans) }) };
};

// For F5, declared as 27, readings from 13.5 to 54 are near: 40 passes, 79 needs trust. A rejected
// reading doesn't claim its code, so H7 still gets 34 from the second chip.
test.each<[string, ChipQuantity[], object]>([
  ['a quantity near the known one', [chip('F5', '40', 'glyphs')], { F5: 40 }],
  ['one far off', [chip('F5', '79', 'glyphs')], {}],
  ['one far off, read surely under the chip', [chip('F5', '', 'band', { sum: 79 })], { F5: 79 }],
  ['a whole chip that says what the grid says', [chip('H7', '35', 'whole')], { H7: 35 }],
  [
    'a whole chip that says something else',
    [chip('H7', '36', 'whole'), chip('H7', '34', 'glyphs')],
    { H7: 34 },
  ],
  ['a chip whose colour names another code', [{ ...chip('F5', '30', 'glyphs'), code: 'F4' }], { F5: 30 }],
  ['a code that the key lacks', [chip('A4', '', 'band', { sum: 390 })], { orphans: { A4: 390 } }],
  ['no beads at all', [chip('M6', '0', 'band', { digits: [{ digit: 0, sure: 0.95, likely: [] }] })], {}],
  ['more beads than there are', [chip('A4', '', 'band', { sum: 7667 })], {}],
])('%s', (_, readings, expected) => {
  expect(settled(...readings)).toEqual(expected);
});
