import { expect, test } from 'vitest';
import { LETTER_CLASSES, NUMBER_CLASSES } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { readByModel } from './by-model.ts';

/** Sees B7 in every cell, with so much lead over all other codes, and counts the cells. */
function modelSeeing(lead: number) {
  const asked = { cells: 0 };
  const run = async ({ img }: Record<string, { dims: readonly number[] }>) => {
    const [count] = img.dims;
    asked.cells += count;
    const scores = (classes: number, best: number) => ({
      data: Float32Array.from({ length: count * classes }, (_, i) => (i % classes === best ? lead : 0)),
    });
    return { letter: scores(LETTER_CLASSES, 1), num: scores(NUMBER_CLASSES, 7), len: scores(2, 0) };
  };
  return { model: { run } as unknown as ModelSession, asked };
}

/** A black bar on white, saved with a little loss. */
const bar = (loss: number) =>
  Uint8Array.from({ length: CELL * CELL * 3 }, (_, i) => (i % (CELL * 3) < 60 ? 255 - ((i * loss) % 3) : 0));

test('of cells that look alike the model sees one, and all when it isn’t sure', async () => {
  const cells = [bar(1), bar(2), bar(4), new Uint8Array(CELL * CELL * 3).fill(255)];
  for (const [lead, expected] of [
    [12, 1],
    [5, 3],
  ]) {
    const { model, asked } = modelSeeing(lead);
    const texts = (await readByModel(model, cells)).map(({ text }) => text);
    expect([texts, asked.cells]).toEqual([['B7', 'B7', 'B7', ''], expected]);
  }
});
