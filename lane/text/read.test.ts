/*
 * Checks how class steps become text and confidence, and that reader calls made in one turn share
 * a single batch.
 */
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { legendBoxReader } from './crop-readers.ts';
import { spellSteps } from './read.ts';

const VOCAB = ['', '1', '2'];

test.each([
  [[1, 1, 0, 1], '11', 0.9],
  [[1, 2, 2], '12', 0.9],
  [[0, 0], '', 0],
])('steps %j spell "%s"', (steps, text, conf) => {
  // Class 0 spells nothing but ends a run, so 1, 1, 0, 1 gives "11", not "1" or "111".
  const data = Float32Array.from(steps.flatMap((best) => VOCAB.map((_, c) => (c === best ? 0.9 : 0.05))));
  expect(spellSteps(VOCAB, data, steps.length, 3)).toEqual({ text, conf: expect.closeTo(conf) });
});

test('chips that ask in the same turn are read together, each crop once', async () => {
  const stats = { requested: 0, reused: 0, reads: 0 };
  const readAll = async (jobs: readonly { box: { x0: number } }[]) =>
    jobs.map(({ box }) => ({ text: String(box.x0), conf: 1 }));
  const model = { run: () => Promise.reject(new Error('not needed')) };
  const read = legendBoxReader(testContext(), model, VOCAB, { rgb: new Uint8Array(), w: 0, h: 0 }, stats, {
    nativeJobs: readAll,
  });
  const box = (x0: number) => ({ x0, x1: x0 + 9, y0: 0, y1: 9 });
  const [first, second] = await Promise.all([read([box(1)], [true, false]), read([box(2), box(1)], [2])]);
  expect([first, second].map((reads) => reads.map(({ text }) => text))).toEqual([
    ['1', '1'],
    ['2', '1'],
  ]);
  // Two scales of one box plus two boxes at one scale make 4 requests; box 1 at true and at 2 is
  // the same doubled crop, hence 1 reused.
  expect(stats).toEqual({ requested: 4, reused: 1, reads: 1 });
});
