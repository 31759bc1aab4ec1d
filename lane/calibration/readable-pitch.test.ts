import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { latticeTurned, quarterTurned } from '../image/quarter-turn.ts';
import { softened } from '../image/soften.ts';
import type { LocateOptions } from '../lattice/final-checks.ts';
import { nodeHost } from '../node/host.ts';
import { decodePNG } from '../node/png.ts';
import { findReadable } from './readable-pitch.ts';

const chart = decodePNG(readFileSync(new URL('../driver/heart.png', import.meta.url)), 1e9);
const lattice = { originX: 40.5, originY: 60.5, pitchX: 22, pitchY: 22, cols: 20, rows: 18 };

/** Finds the chart's place with any pitch, but half a cell off until it is told where lines are. */
const locateAgain = async ({ lines: { pitchX, pitchY, ...origin } = lattice }: LocateOptions) => ({
  originX: origin.originX ?? lattice.originX,
  originY: origin.originY ?? lattice.originY + pitchY / 2,
  pitchX,
  pitchY,
  cols: Math.round((20 * 22) / pitchX),
  rows: Math.round((18 * 22) / pitchY),
});

const openModel = () => nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);

// Half the pitch gives 40 × 36 cells, mended by doubling both axes; a third gives 60 × 54, mended
// by joining 3 × 3. With 11 across and 22 down, pairs are joined across only. With 22 and 36, or
// 44/3 and 11, the cells aren't square, so one axis is taken for both, doubled in the latter case:
// 2 × 11 = 22. In the last case, half a cell is added to each origin.
test.each([
  ['with half the pitch', 11, 11, 0],
  ['with a third of the pitch', 22 / 3, 22 / 3, 0],
  ['with half the pitch across', 11, 22, 0],
  ['with too long a pitch downwards', 22, 36, 0],
  ['with half the pitch downwards and two thirds of it across', 44 / 3, 11, 0],
  ['half a cell off both ways', 22, 22, -11],
])('a lattice %s is corrected, since no code can be read', async (_, pitchX, pitchY, off) => {
  const model = await openModel();
  const { originX, originY } = lattice;
  // The origin is told here, so locateAgain adds no half cell of its own and each case has just
  // the error it names.
  const lines = { pitchX, pitchY, originX: originX + off, originY: originY + off };
  const wrong = await locateAgain({ lines });
  const found = await findReadable(model, chart, wrong, locateAgain);
  expect(found).toMatchObject({ pitchX: 22, pitchY: 22, cols: 20, rows: 18 });
  // Half a cell would be 11 pixels, so 4 tells the right origin from the wrong one. A null result
  // counts as 0 and fails as well.
  expect(Math.abs((found?.originY ?? 0) - lattice.originY)).toBeLessThan(4);
  expect(await findReadable(model, chart, lattice, locateAgain)).toBeNull();
});

test('so is one on a dim, blurred photograph, where some codes can be read', async () => {
  const blurred = softened(chart);
  // White falls from 255 to about 97. Should the misplaced lattice read below 0.05, a clearness
  // just over 0.12 is enough for another to win; otherwise it must beat 0.45.
  const dim = { ...blurred, rgb: blurred.rgb.map((value) => 0.38 * value) };
  const halfOff = { ...lattice, originX: lattice.originX - 11, originY: lattice.originY - 11 };
  const found = await findReadable(await openModel(), dim, halfOff, locateAgain);
  expect(Math.abs((found?.originX ?? 0) - lattice.originX)).toBeLessThan(4);
});

test('and one on a photograph that lies on its side', async () => {
  const onSide = { ...chart, ...quarterTurned(chart, 1) };
  const right = latticeTurned(lattice, chart, 1);
  const wrong = { ...right, pitchX: 11, pitchY: 11, cols: 2 * right.cols, rows: 2 * right.rows };
  // Codes on their side needn't read clearly: once quartersToUpright finds a turn, the located
  // lattice is returned as it is, hence the check for the same object.
  expect(await findReadable(await openModel(), onSide, wrong, async () => right)).toBe(right);
});

test('a lattice surely on its lines stays where codes stand in the corners of their cells', async () => {
  const { originX, originY, pitchX, pitchY } = lattice;
  // About 3.7 pixels right and 7.3 down. As isSure is set, findReadable may look for the codes
  // away from the middle of the cells, and null means that they were found there.
  const beside = { ...lattice, originX: originX + pitchX / 6, originY: originY + pitchY / 3, isSure: true };
  expect(await findReadable(await openModel(), chart, beside, locateAgain)).toBeNull();
});

test('so does one with lines between its empty cells', async () => {
  // Every cell's print moves up and to the left, with all but its lines.
  const moved = { ...chart, rgb: chart.rgb.slice() };
  // Byte offset of a pixel two columns into a cell and `down` rows below its top; 40 and 60 are
  // the lattice's origin without its half pixel.
  const at = (cell: number, down: number) =>
    3 * ((60 + Math.floor(cell / 20) * 22 + down) * chart.w + 40 + (cell % 20) * 22 + 2);
  for (let cell = 0; cell < 20 * 18; cell++) {
    // Rows 8 to 19 move to 2 to 13. Going downwards, each row is read before it is overwritten,
    // and columns 2 to 17 are filled from 5 to 20, which spares the lines at the cell's edges.
    for (let y = 2; y < 14; y++) {
      const from = at(cell, y + 6) + 3 * 3;
      moved.rgb.copyWithin(at(cell, y), from, from + 3 * 16);
    }
  }
  expect(await findReadable(await openModel(), moved, lattice, locateAgain)).toBeNull();
});
