import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { forNewRun } from '../../core/context.ts';
import { getSessions } from '../../core/model-sessions.ts';
import { testContext } from '../../core/testing.ts';
import { nodeHost } from '../../node/host.ts';
import { decodePNG } from '../../node/png.ts';
import { createRun } from '../state.ts';
import { cellRead } from './cell-read.ts';

/** A heart on a grid of 20 × 18 cells, 22 pixels wide from (40, 60) on. */
const FILE = readFileSync(new URL('../heart.png', import.meta.url));

test('as many lines join a lattice as beads go on beyond it', async () => {
  const ctx = forNewRun(testContext({}, nodeHost));
  const picture = { ...decodePNG(FILE, 1e9), scale: 1, file: FILE, taken: null };
  const sessions = await getSessions(ctx);
  const run = createRun({ t0: 0, marks: {}, given: null, picture, sessions, keepsOrigins: false });
  const inner = { originX: 40 + 8 * 22, originY: 60 + 4 * 22, cols: 4, rows: 9 };
  run.grid.loc = { ...inner, pitchX: 22, pitchY: 22 };
  await cellRead(ctx, run);
  expect(run.grid.loc).toMatchObject({ originX: 40 + 22, cols: 18 });
});
