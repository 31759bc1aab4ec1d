/*
 * Checks which quantities withoutStrays clears from a six-colour key when the grid counts 12 of
 * every code.
 */
import { expect, test } from 'vitest';
import { type LegendEntry, withoutStrays } from './entry.ts';

const CODES = ['A1', 'A2', 'A3', 'A4', 'A5', 'A6'];
const keyOf = (quantities: (number | null)[]) =>
  quantities.map((quantity, i) => ({ code: CODES[i], quantity }) as LegendEntry);
const counts = new Map(CODES.map((code) => [code, 12]));

// Six codes allow max(1, 0.1 * 6) = 1 stray: a lone 1 is cleared, but five quantities exceed that
// and the key stays as it was.
test.each([
  ['a page’s number is no quantity', [null, null, 1, null, null, null], [null, null, null, null, null, null]],
  ['one that the grid bears out is', [null, null, 12, null, null, null], [null, null, 12, null, null, null]],
  ['among others, one may differ from the grid', [12, 12, 1, 12, null, 12], [12, 12, 1, 12, null, 12]],
])('%s', (_, read, kept) => {
  expect(withoutStrays(keyOf(read), counts).map(({ quantity }) => quantity)).toEqual(kept);
});
