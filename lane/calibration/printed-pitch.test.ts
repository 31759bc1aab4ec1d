import { expect, test } from 'vitest';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import { Random } from '../../training/charts/random.ts';
import { testContext } from '../core/testing.ts';
import { checkLattice, type LocateOptions } from '../lattice/final-checks.ts';
import { paint, WHITE } from '../lattice/testing.ts';
import { nodeHost } from '../node/host.ts';
import { settlePitch } from './printed-pitch.ts';

/** A chart with numbers on all sides, and perhaps a title in brackets. */
function printedChart(title: boolean) {
  const rulers = { left: true, top: true, right: true, bottom: true };
  const wish = { cols: 28, rows: 24, pitch: 32, rulers, title, printed: true, legend: 'none' } as const;
  for (let seed = 1; ; seed++) {
    const random = new Random(seed);
    const look = chooseLook(random, heldOutFaces(), { ...wish, watermark: false, screen: false });
    const drawn = drawPage(random, look);
    const isWanted = title ? drawn.truth.title?.text.startsWith('[') : true;
    if (isWanted && drawn.truth.rulers.every === 1) return drawn;
  }
}

const digits = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_chipdigit_v4.onnx`);
const sessions = { chipDigitText: digits } as Parameters<typeof settlePitch>[1];

const CELL = 20;

/** A page with numbers above and below its grid; every other one has two digits. */
const numbered = paint(600, 400, (x, y) => {
  const isNumber = x % CELL >= 8 && x % CELL < (x % (2 * CELL) < CELL ? 10 : 13);
  return isNumber && (y < 20 || y >= 376) && y % 20 > 5 ? [0, 0, 0] : WHITE;
});

test.each([
  ['halves are doubled', { RULER_ARB: '1' }, CELL / 2, 0.2, CELL],
  ['halves stay where the lattice was sure', { RULER_ARB: '1' }, CELL / 2, 0.7, CELL / 2],
  ['halves stay unless rulers are asked', {}, CELL / 2, 0.2, CELL / 2],
  ['whole cells stay', { RULER_ARB: '1' }, CELL, 0.2, CELL],
])('by the print above and below a grid, %s', async (_, env, pitch, sure, expected) => {
  const ctx = testContext(env);
  ctx.run.pitchLeads = { X: sure, Y: 0.9 };
  const loc = { originX: 0, originY: 40, cols: 20, rows: 16, pitchX: pitch, pitchY: CELL };
  const locateAgain = async ({ lines }: LocateOptions) => ({ ...loc, ...lines });
  const { pitchX, pitchY } = await settlePitch(ctx, sessions, numbered, loc, locateAgain);
  expect([Math.round(pitchX), pitchY]).toEqual([expected, CELL]);
});

test('a title tells that each cell was cut in four, how many there are, and that none is above it', async () => {
  const { picture, truth } = printedChart(true);
  const { cols, rows, pitchX, pitchY, originY } = truth.lattice;
  const halved = { ...truth.lattice, cols: 2 * cols, rows: 2 * rows, pitchX: pitchX / 2, pitchY: pitchY / 2 };
  // Told a pitch, it takes the title for cells.
  const locateAgain = async ({ lines }: LocateOptions) =>
    lines?.pitchX === pitchX ? { ...truth.lattice, rows: rows + 9, originY: originY % pitchY } : null;
  const settle = (env: Record<string, string>) =>
    settlePitch(testContext(env), sessions, picture, halved, locateAgain);
  const settled = await settle({ TITLE_META: '1' });
  expect(settled).toMatchObject({ cols, rows, pitchX, pitchY });
  expect(settled.originY).toBeGreaterThan(originY % pitchY);
  expect(await settle({})).toBe(halved);
});

test('numbers on all sides correct a lattice that lacks a column, when they are asked', async () => {
  const { picture, truth } = printedChart(false);
  const { cols, rows } = truth.lattice;
  const lacking = { ...truth.lattice, cols: cols - 1 };
  const check = (env: Record<string, string>) =>
    checkLattice(
      { ctx: testContext({ GRID_PITCH2X: '0', ...env }), sessions, image: picture },
      lacking,
      {},
      async () => null,
    );
  expect(await check({ RULER_OCR: '1' })).toMatchObject({ cols, rows, isCounted: true });
  expect(await check({})).toBe(lacking);
});
