/*
 * Wraps a model that doubles its input and notes which cells reach it, then asks for overlapping
 * batches.
 */
import { expect, test } from 'vitest';
import { rememberingModel } from './remembering-model.ts';
import type { ModelSession } from './sessions.ts';

test('a cell that was seen before is answered for without asking the model again', async () => {
  const seen: number[] = [];
  const doubling: ModelSession = {
    run: async ({ img: { data, dims } }) => {
      // Each cell is two values long, so this notes the first of each.
      for (let i = 0; i < data.length; i += 2) seen.push(data[i]);
      return { twice: { data: data.map((value) => 2 * value), dims } };
    },
  };
  const model = rememberingModel(doubling);
  const ask = async (...cells: number[]) => {
    const data = Float32Array.from(cells.flatMap((cell) => [cell, cell / 8]));
    return [...(await model.run({ img: { data, dims: [cells.length, 2] } })).twice.data];
  };
  expect(await ask(1, 2)).toEqual([2, 0.25, 4, 0.5]);
  // Only 3 is new here, yet the answers come back in the order asked.
  expect(await ask(2, 3, 1)).toEqual([4, 0.5, 6, 0.75, 2, 0.25]);
  expect(await ask(3)).toEqual([6, 0.75]);
  expect(seen).toEqual([1, 2, 3]);
});
