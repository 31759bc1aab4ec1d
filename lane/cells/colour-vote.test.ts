import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { testContext } from '../core/testing.ts';
import { recognizeCells } from './read.ts';
import { inkedCell, type Reading, readingModel } from './testing.ts';

/** Ten cells that read H2, and one that the model reads otherwise. */
async function readWith(last: Reading, colour: Rgb) {
  const cells = Array.from({ length: 11 }, (_, i) => inkedCell(i, i < 10 ? [200, 60, 60] : colour));
  const model = readingModel((i) => (i < 10 ? { code: 'H2', margin: 3 } : last));
  return (await recognizeCells(testContext(), model, cells)).codes[10];
}

test('a cell in doubt takes the code of the beads that share its colour', async () => {
  expect(await readWith({ code: 'H3', margin: 2 }, [202, 60, 60])).toBe('H2');
  expect(await readWith({ code: 'H3', margin: 2 }, [210, 60, 60])).toBe('H3');
  expect(await readWith({ code: 'H3', margin: 9 }, [202, 60, 60])).toBe('H3');
});

test('where print leaves open which of two codes it is, the bead’s colour decides', async () => {
  const cells = Array.from({ length: 12 }, (_, i) => inkedCell(i, [193, 68, 74]));
  const read = async (margin: number) =>
    (
      await recognizeCells(
        testContext(),
        readingModel(() => ({ code: 'P19', margin })),
        cells,
      )
    ).codes[0];
  expect(await read(1)).toBe('F19');
  expect(await read(9)).toBe('P19');
});
