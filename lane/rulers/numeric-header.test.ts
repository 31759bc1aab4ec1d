import { expect, test } from 'vitest';
import { headerOffset, numericHeaderRoundEnd } from './numeric-header.ts';

test('a header’s numbers vote for one offset', () => {
  const offset = (text: string) => headerOffset(text, 3, 52);
  expect(['07', '53', '54', '1a', ''].map(offset)).toEqual([1, 47, null, null, null]);
  expect(numericHeaderRoundEnd(40, 12, 0)).toBe(29);
  expect(numericHeaderRoundEnd(10, 6, 0)).toBe(10);
});
