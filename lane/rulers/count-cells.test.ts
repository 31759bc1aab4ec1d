/*
 * Feeds made-up model output through the counting and checks where the count begins, ends and how
 * far apart its numbers stand.
 */
import { expect, test } from 'vitest';
import { countCells } from './count-cells.ts';

/** What the model makes of cells with these numbers; 0 is a cell without one. */
const cellsWith = (numbers: readonly number[]) =>
  numbers.map((number) => {
    const digits = new Float32Array(10).fill(number ? -1 : -0.2);
    if (number) digits[number % 10] = 2;
    // Single digits look as blank as empty cells, so only numbers from 10 on seem solid.
    return { digits, blank: number < 10 ? 1 : 0 };
  });

const upTo = (count: number): number[] => Array.from({ length: count }, (_, i) => i + 1);
const none = (count: number): number[] => Array(count).fill(0);
/**
 * Step 5 leaves 1, 5, 10, 15 and 20; nothing is printed at 24, so that case leaves the last end
 * open.
 */
const every = (step: number) => upTo(24).map((n) => (n === 1 || n % step === 0 ? n : 0));

test.each([
  ['up', [0, 0, ...upTo(24), 0], [2, 25], 1],
  ['down', [0, ...upTo(24).reverse(), 0, 0], [1, 24], 1],
  ['up from single digits that can’t be read', [0, 0, ...none(9), ...upTo(24).slice(9), 0], [2, 25], 1],
  ['in every fifth cell', [0, 0, ...every(5), 0], [2, expect.any(Number)], 5],
])(
  'a ruler that counts %s tells where the grid begins, and ends if it numbers every cell',
  (_, numbers, ends, step) => {
    const isDown = numbers[1] > numbers[2];
    // One column too many was found on each side.
    expect(countCells(cellsWith(numbers), isDown ? [0, 25] : [1, 26])).toMatchObject({ ends, step });
  },
);

test('codes of beads don’t count cells', () => {
  // Gives two-digit numbers from 10 to 22, such as 17, 12, 21, which read well but never run on as
  // a count.
  const codes = upTo(30).map((i) => 10 + ((i * i * 7) % 13));
  expect(countCells(cellsWith(codes), [2, 27])).toBeNull();
});
