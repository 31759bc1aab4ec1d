/*
 * Tabulates how a reading's sureness, its length, cuts between digits and the grid's count
 * together decide whether a printed quantity is believed.
 */
import { expect, test } from 'vitest';
import { believedQuantity, type PrintedDigit } from './quantity.ts';

/**
 * `likely` holds nothing but the digit itself, so a doubtful reading can only be confirmed by a
 * count that it spells exactly.
 */
const read = (text: string, sure: number, isCut = false): PrintedDigit[] =>
  [...text].map((digit) => ({
    digit: Number(digit),
    sure,
    isCut,
    likely: [{ digit: Number(digit), sure }],
  }));

// Cut digits may be off by the larger of 4 and 1.5 % of the count: 123 is 7 away from 130 and
// dropped, but 3 away from 126 and kept.
test.each([
  ['one digit that the grid confirms', read('7', 0.98), 7, 7],
  ['one digit that it contradicts', read('7', 0.98), 12, null],
  ['one digit of a code without beads', read('7', 0.98), 0, 7],
  ['digits cut apart, far from the count', read('123', 0.9, true), 130, null],
  ['digits cut apart, near to it', read('123', 0.9, true), 126, 123],
  ['a leading zero', read('07', 0.8), 50, 7],
  ['a sure number against the count', read('48', 0.9), 12, 48],
  ['a doubtful number without a count', read('48', 0.7), 0, null],
  ['a doubtful number that the count confirms', read('12', 0.7), 12, 12],
  ['a doubtful number that it contradicts', read('12', 0.7), 72, null],
])('%s', (_, digits, count, expected) => {
  expect(believedQuantity(digits, count)).toBe(expected);
});
