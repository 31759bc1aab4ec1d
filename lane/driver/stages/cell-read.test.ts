/*
 * Checks how `cellRead` moves the borders of a lattice that it is given. Each test puts a lattice
 * on a fresh run by hand, lets this one stage work on it and looks at the lattice that the run
 * then holds.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { forNewRun } from '../../core/context.ts';
import { getSessions } from '../../core/model-sessions.ts';
import { testContext } from '../../core/testing.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { Point } from '../../image/types.ts';
import { nodeHost } from '../../node/host.ts';
import { decodePNG } from '../../node/png.ts';
import { createRun } from '../state.ts';
import { cellRead } from './cell-read.ts';

/** A heart on a grid of 20 × 18 cells, 22 pixels wide from (40, 60) on. */
const FILE = readFileSync(new URL('../heart.png', import.meta.url));

/**
 * Starts at column 8 and row 4, well inside the heart, with beads on beyond its left and right
 * sides.
 */
const inner = { originX: 40 + 8 * 22, originY: 60 + 4 * 22, pitchX: 22, pitchY: 22, cols: 4, rows: 9 };

async function readOn(
  loc: GridGeometry,
  isPhoto: boolean,
  image = decodePNG(FILE, 1e9),
): Promise<GridGeometry> {
  const ctx = forNewRun(testContext({}, nodeHost));
  // `at` leaves every point where it is: the picture counts as photographed without being
  // distorted.
  const taken = isPhoto ? { ...image, at: (x: number, y: number): Point => [x, y] } : null;
  const picture = { ...image, scale: 1, file: FILE, taken };
  const sessions = await getSessions(ctx);
  const run = createRun({ t0: 0, marks: {}, given: null, picture, sessions, keepsOrigins: false });
  run.grid.loc = loc;
  await cellRead(ctx, run);
  return run.grid.loc;
}

test('as many lines join a lattice as beads go on beyond it', async () => {
  // The widest rows have beads from column 1 to 18. Seven columns join on each side, 4 + 7 + 7 =
  // 18, and the empty outermost ones stay out.
  expect(await readOn(inner, false)).toMatchObject({ originX: 40 + 22, cols: 18 });
});

test('a photographed lattice stays as it is where its lines end as the boundary model saw it', async () => {
  expect(await readOn({ ...inner, isAgreed: true }, true)).toMatchObject(inner);
});

test('print right under a grid is no row of it: no lines run between it', async () => {
  const image = decodePNG(FILE, 1e9);
  const whole = { ...inner, originX: 40, originY: 60, cols: 20, rows: 18 };
  // Two beads of the last row but one, without the lines around them.
  for (let y = 2; y < 20; y++) {
    // Row 18 is the first below the grid. The 41 pixels, from 2 to 42 of the 44 that two cells
    // span, leave out the lines at either end.
    const at = (row: number, column: number) => 3 * ((60 + row * 22 + y) * image.w + 40 + column * 22 + 2);
    image.rgb.copyWithin(at(18, 3), at(16, 9), at(16, 9) + 3 * 41);
  }
  expect(await readOn(whole, false, image)).toMatchObject(whole);
});
