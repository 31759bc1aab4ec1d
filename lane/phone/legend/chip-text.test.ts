/*
 * Pins down how misread chip prints are put right, how tied votes are settled, and when a code
 * hands digits back to its quantity.
 */
import { expect, test } from 'vitest';
import { chipCode, chipCodeAndQuantity, mostOften, partedAgain } from './chip-text.ts';

test.each([
  ['O12', 'G12'],
  ['D1S', 'D15'],
  ['H2a', 'H28'],
  ['h07', 'H7'],
  ['A123', null],
])('a chip’s code read as %j is %s', (text, code) => expect(chipCode(text)).toBe(code));

test.each([
  ['A5(36)', { code: 'A5', qty: 36 }],
  ['G1O x l2', { code: 'G10', qty: 12 }],
  ['€3.5', { code: 'E3', qty: 5 }],
  ['A5', null],
])('a chip read as %j says %j', (text, reading) => expect(chipCodeAndQuantity(text)).toEqual(reading));

test('of equally frequent readings the smallest number counts, or the first code', () => {
  expect(mostOften([17, null, 12, 12, 17])).toBe(12);
  expect(mostOften(['K3', 'A8'])).toBe('K3');
});

test('a code that no bead has gives back what it took from its quantity', () => {
  // C34 with 52 splits into C3 and a 4 put before 52, so 452; a limit of 500 beads allows that and
  // 400 doesn't.
  expect(partedAgain({ code: 'C34', qty: 52 }, 500)).toEqual({ code: 'C3', qty: 452 });
  expect(partedAgain({ code: 'C34', qty: 52 }, 400)).toBeNull();
  expect(partedAgain({ code: 'C3', qty: 52 }, 500)).toBeNull();
});
