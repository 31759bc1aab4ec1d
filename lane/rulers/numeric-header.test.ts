/*
 * Checks when texts read at every second cell pass for a ruler, and how soon reading stops without
 * votes; `read` is a stub.
 */
import { expect, test } from 'vitest';
import { isNumericHeader, readNumericHeader } from './numeric-header.ts';

const numbers = (count: number, first = 1) => Array.from({ length: count }, (_, i) => String(first + 2 * i));

// With 40 cells twelve agreeing texts are needed, so the twelve numbers of the second case just
// suffice.
test.each<[string, string[], number, boolean]>([
  ['a ruler', numbers(20), 40, true],
  ['a ruler of which a third was read', [...numbers(12), ...Array(8).fill('')], 40, true],
  ['as many numbers of one order as of another', [...numbers(10), ...numbers(10, 30)], 40, false],
  ['bead codes', Array(20).fill('H7'), 40, false],
])('%s inside a chart’s frame', (_, texts, length, expected) => {
  expect(isNumericHeader(texts, length)).toBe(expected);
});

test('cells that show no ruler are read only until that is sure', async () => {
  const asked: number[] = [];
  const read = async (boxes: readonly number[]) => {
    asked.push(boxes.length);
    return boxes.map(() => 'H7');
  };
  // A length of 100 needs 30 votes; after 21 texts without one, the 29 left can't bring them.
  const boxes = [...Array(50).keys()];
  expect(await readNumericHeader(boxes, 100, read, true)).toHaveLength(21);
  expect(asked).toEqual([21]);
});
