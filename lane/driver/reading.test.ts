/*
 * Runs `readPicture` on a small real picture with the geometry and cell stages plus one that asks
 * for a rerun on a smaller lattice. The counter in the wrapped cell stage shows how often cells
 * were really read.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import { nodeHost } from '../node/host.ts';
import { decodePNG } from '../node/png.ts';
import { readPicture, type Stage } from './reading.ts';
import { cellRead } from './stages/cell-read.ts';
import { geometry } from './stages/geometry.ts';

const heart = decodePNG(readFileSync(new URL('./heart.png', import.meta.url)), 1e9);

test('a stage can have part of the picture read again, and another run take over what was read', async () => {
  let reads = 0;
  const stages: Record<string, Stage> = {
    geometry,
    cellRead: (ctx, run) => {
      if (!run.marks.grid) reads++;
      return cellRead(ctx, run);
    },
    async again(_, run, rerun) {
      const { marks, grid } = run;
      // The rerun passes through this stage too; without this return it would ask for another one
      // endlessly.
      if (marks.keepsOrigin) return;
      const part = { ...grid.loc, originX: 106, originY: 104, cols: 4, rows: 2 };
      const { answer } = marks.keepsOrigin
        ? await rerun(null, { grid, keepsOrigin: true })
        : await rerun(part, { keepsOrigin: true });
      // The part's answer replaces the whole's, hence 4 columns and 2 rows below.
      run.answer = answer;
    },
  };
  const picture = { ...heart, scale: 1, taken: null, file: new Uint8Array() };
  const start = { picture, given: null, marks: {}, t0: 0 };
  const { answer } = await readPicture(testContext({}, nodeHost), stages, start);
  expect(answer).toMatchObject({ cols: 4, rows: 2, grid: ['H7', 'F5', 'F5', 'F5', 'F5', 'F1', 'F1', 'F5'] });
  // Once for the whole grid, once for the part.
  expect(reads).toBe(2);
});
