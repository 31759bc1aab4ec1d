/*
 * Checks how a key is put together from printed quantities and the grid's counts, and when it is
 * refused.
 */
import { expect, test } from 'vitest';
import type { StripChip } from './bottom-strip.ts';
import { legendOfStrip } from './strip-legend.ts';

const chip = (code: string, quantity: number | null): StripChip => ({
  code,
  body: [0, 0, 0],
  digits:
    quantity === null
      ? null
      : [...String(quantity)].map((digit) => ({ digit: Number(digit), sure: 0.9, likely: [] })),
});

/**
 * A4 and A5 lie on either side of the 20 beads from which a code without a chip joins the key.
 */
const counts = new Map([
  ['A1', 100],
  ['A2', 100],
  ['A3', 12],
  ['A4', 20],
  ['A5', 19],
]);

test('a key is made of what chips print and of the counts of common beads; absurd quantities are counted', () => {
  // 250 is over twice 100, so A1 takes its count, and its second chip is skipped; 200 is exactly
  // twice and stays.
  const found = legendOfStrip([chip('A1', 250), chip('A1', 100), chip('A2', 200), chip('A3', 12)], counts);
  expect(found?.declared).toEqual({ A1: 100, A2: 200, A3: 12, A4: 20 });
  expect([...(found?.printed ?? [])]).toEqual(['A2', 'A3']);
});

test('chips of which most can not be read make no key', () => {
  // One printed quantity among three codes is fewer than the two required.
  expect(legendOfStrip([chip('A1', null), chip('A2', null), chip('A3', 12)], counts)).toBeNull();
});
