import { expect, test } from 'vitest';
import { sayingOf } from './words.ts';

test.each([
  [['H12', '345'], false, 'H12', 345],
  [['E16348'], false, 'E16', 348],
  [['E06', '7'], false, 'E6', 7],
  // A fragment of other print doesn't replace a longer number.
  [['34', '345', '12'], false, null, 345],
  [['E16', 'L1080L'], true, 'E16', 1080],
  [['E16', 'L1080L'], false, 'E16', null],
])('the words %j on a block, big: %s', (words, isBig, code, quantity) => {
  expect(sayingOf(words, isBig)).toEqual({ code, quantity });
});
