/*
 * Draws two equal rows from a string of digits and compares the widths of the parts cut from them.
 */
import { expect, test } from 'vitest';
import { cutDigits } from './cut-digits.ts';
import { inkBox } from './ink.ts';

const widths = (columns: string, digitWidth: number, reach: number): number[] => {
  const ink = Uint8Array.from([...columns, ...columns], Number);
  const mask = { ink, w: columns.length, h: 2 };
  const box = inkBox(mask);
  return box ? cutDigits(mask, box, digitWidth, reach).map(({ x0, x1 }) => x1 - x0 + 1) : [];
};

test('digits that touch are parted where there is least ink, as near to equal widths as that allows', () => {
  // Seven columns at 3 each make two digits; of columns 1 to 5, the empty 4 is cut.
  expect(widths('1111011', 3, 2)).toEqual([4, 3]);
  expect(widths('11111011101111', 5, 3)).toEqual([5, 4, 5]);
  // Two cuts in one gap leave no digit between them.
  expect(widths('11111101111111', 5, 3)).toEqual([6, 8]);
});
