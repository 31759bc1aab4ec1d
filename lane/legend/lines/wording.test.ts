/*
 * Checks the code and quantity taken from print, null where either is lacking.
 */
import { expect, test } from 'vitest';
import { wordsOf } from './wording.ts';

// “H7253” fails because nothing parts a code from its quantity.
test.each([
  ['H07', 'H7', null],
  ['x253', null, 253],
  ['E1 (253)', 'E1', 253],
  ['E1(9)', 'E1', 9],
  ['M12 x40', 'M12', 40],
  ['M12 x40 PC9', 'M12', 40],
  ['169 P68', null, 169],
  ['26 (12 996)', null, 26],
  ['16?', null, 16],
  ['H7253', null, null],
])('“%s”', (text, code, quantity) => {
  expect(wordsOf(text)).toEqual({ code, quantity });
});
