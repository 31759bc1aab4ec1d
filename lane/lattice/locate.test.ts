import { expect, test } from 'vitest';
import { testCharts } from '../../training/charts/test-charts.ts';
import { readingModel } from '../cells/testing.ts';
import type { Rgb } from '../colour/lab.ts';
import { createContext, type EngineContext } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import type { ModelSession } from '../core/sessions.ts';
import { testContext } from '../core/testing.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import { nodeHost } from '../node/host.ts';
import { adoptPrinted, checkLattice, type LocateOptions } from './final-checks.ts';
import { locate } from './locate.ts';
import { SAMPLES } from './profiles.ts';
import { lookingModels, marks, paint, WHITE } from './testing.ts';

test('the lattice of a drawn chart is found to half a pixel', async () => {
  const ctx = createContext({ ...nodeHost, env: {} });
  const models = await getSessions(ctx);
  for (const { picture, truth } of testCharts(3, 'clean')) {
    const found = await locate(ctx, models, picture);
    const { cols, rows, originX, originY, pitchX, pitchY } = truth.lattice;
    expect(found).toMatchObject({ cols, rows });
    const { originX: x, originY: y, pitchX: px, pitchY: py } = found as GridGeometry;
    expect(Math.max(Math.abs(x - originX), Math.abs(y - originY))).toBeLessThan(0.5);
    expect(Math.max(Math.abs(px - pitchX) * cols, Math.abs(py - pitchY) * rows)).toBeLessThan(0.5);
  }
});

const SIZE = 960;
const START = 80;
const CELL = 40;
const BEAD: Rgb = [220, 60, 60];

/** 20 rows of beads with a printed code on each and white lines between them. */
const colourAt = (x: number, y: number, width = CELL): Rgb => {
  const [u, v] = [(x - START) % width, (y - START) % CELL];
  const outside = Math.min(x, y) < START || Math.max(x, y) >= SIZE - START;
  if (outside || u < 2 || v < 2 || u === width - 1 || v === CELL - 1) return WHITE;
  return Math.abs(u - width / 2) < 8 && v > 14 && v < 25 ? [20, 20, 20] : BEAD;
};
const drawChart = (width: number) => paint(SIZE, SIZE, (x, y) => colourAt(x, y, width));
const chart = drawChart(CELL);
const inSamples = (pixels: number) => (pixels * SAMPLES) / SIZE;
const find = (pitch: number, opts: LocateOptions = {}, ctx: EngineContext = testContext()) =>
  locate(ctx, lookingModels(marks(inSamples(pitch), inSamples(START))), chart, opts);

test('a pitch that cuts every bead in two is doubled', async () => {
  const whole = {
    cols: 20,
    rows: 20,
    pitchX: expect.closeTo(CELL, 1),
    originX: expect.closeTo(START + 0.5, 0),
  };
  expect(await find(CELL / 2)).toMatchObject(whole);
  expect(await find(CELL / 2, {}, testContext({ GRID_PITCH2X: '0' }))).toMatchObject({ cols: 40, rows: 40 });
});

test('a pitch stays where nobody doubts the lattice, though beads with their codes beneath them look cut in two', async () => {
  const half = { originX: START, originY: START, pitchX: CELL / 2, pitchY: CELL / 2, cols: 40, rows: 40 };
  const doubled = { ...half, pitchX: CELL, pitchY: CELL, cols: 20, rows: 20 };
  const check = (isSure: boolean) =>
    checkLattice(
      { ctx: testContext({ RULER_GEOFIX: '0' }), sessions: { chipDigitText: null }, image: chart },
      { ...half, isSure },
      {},
      async () => doubled,
    );
  expect(await check(true)).toMatchObject(half);
  expect(await check(false)).toBe(doubled);
});

test('a pitch stays when codes can be read in its cells, but not in those twice as large', async () => {
  // Some of the small cells begin with print, none of the large ones does.
  const cell = readingModel((name) => ({ code: 'A1', blank: name < 0x8000 ? 0 : 1 }));
  const models = { ...lookingModels(marks(inSamples(CELL / 2), inSamples(START))), cell };
  expect(await locate(testContext(), models, chart)).toMatchObject({ cols: 40, rows: 40 });
});

test.each([
  ['stays where the boundary model is sure of it', 100, 20],
  ['is cut off where it isn’t', 1, 18],
])('an outer ring so dark that its lines can’t be seen %s', async (_, sureness, cells) => {
  const picture = paint(SIZE, SIZE, (x, y) => {
    const [column, row] = [Math.floor((x - START) / CELL), Math.floor((y - START) / CELL)];
    const isOn = (from: number, to: number) => Math.min(column, row) >= from && Math.max(column, row) <= to;
    if (isOn(1, 18) || !isOn(0, 19)) return colourAt(x, y);
    const code = 10 + ((column + 2 * row) % 4) * 5;
    return x % CELL > 10 && x % CELL < 10 + code && y % CELL > 12 && y % CELL < 28
      ? [60, 0, 0]
      : [160, 10, 10];
  });
  const models = lookingModels(marks(inSamples(CELL), inSamples(START)));
  const bound: ModelSession = {
    async run(inputs) {
      const { mask } = await models.bound.run(inputs);
      return { mask: { ...mask, data: mask.data.map((score) => sureness * score) } };
    },
  };
  const cell = readingModel(() => ({ code: 'A1', blank: 1 }));
  // The ring could be one of rulers, too.
  const ctx = testContext({ RULER_GEOFIX: '0' });
  const found = await locate(ctx, { ...models, bound, cell }, picture);
  expect(found).toMatchObject({ cols: cells, rows: cells });
});

test('a card around the chart that ends with a whole cell is no part of it where lines are seen to end', async () => {
  const edge = START - CELL;
  const picture = paint(SIZE, SIZE, (x, y) => {
    const isCard = Math.min(x, y) >= edge && Math.max(x, y) < SIZE - edge;
    return isCard ? colourAt(x, y) : [232, 238, 254];
  });
  const models = lookingModels(marks(inSamples(CELL), inSamples(START)));
  expect(await locate(testContext(), models, picture)).toMatchObject({ cols: 20, rows: 20 });
});

test('of two charts on one sheet the larger one is found alone', async () => {
  const sheet = paint(SIZE, SIZE, (x, y) => {
    const isOn = (first: number, end: number, top: number) =>
      x >= first * CELL && x <= end * CELL && y >= top * CELL && y <= (24 - top) * CELL;
    if (!isOn(1, 8, 2) && !isOn(11, 23, 2)) return WHITE;
    if (x % CELL === 0 || y % CELL === 0) return [150, 150, 150];
    return isOn(3, 6, 5) || isOn(13, 21, 5) ? colourAt(x, y) : WHITE;
  });
  const models = lookingModels(marks(inSamples(CELL), 0));
  expect(await locate(testContext(), models, sheet, { soft: sheet })).toMatchObject({ cols: 12, rows: 20 });
});

test('signs that columns are twice as wide as rows are high mislead', async () => {
  const picture = drawChart(2 * CELL);
  const models = lookingModels(marks(inSamples(CELL), inSamples(START)));
  expect(await locate(testContext(), models, picture)).toMatchObject({ cols: 20, rows: 20 });
});

test.each([3 * CELL, CELL / 2])(
  'an axis that seems to repeat every %i pixels follows the other one',
  async (pitch) => {
    const models = lookingModels(marks(inSamples(CELL), inSamples(START)));
    const misled = lookingModels(marks(inSamples(pitch), inSamples(START)));
    let runs = 0;
    // The first two runs are for the columns.
    const grid: ModelSession = { run: (inputs) => (runs++ < 2 ? misled : models).grid.run(inputs) };
    const found = await locate(testContext({ GRID_PITCH2X: '0' }), { ...models, grid, gridOld: grid }, chart);
    expect(found).toMatchObject({ cols: 20, rows: 20 });
  },
);

test('more cells than the boundary model can judge are counted, an empty sheet has no lattice', async () => {
  expect(await find(4.9)).toMatchObject({ tooLarge: true, gc2: 197, gr2: 197 });
  const sheet = new Uint8Array(SIZE * SIZE * 3).fill(255);
  const models = lookingModels(marks(inSamples(CELL), inSamples(START)));
  expect(await locate(testContext(), models, { rgb: sheet, w: SIZE, h: SIZE })).toBeNull();
});

test('given pitches replace the measured ones, their phases are found in the picture', async () => {
  const expected = {
    cols: 20,
    rows: 20,
    originX: expect.closeTo(START + 0.5, 0),
    originY: expect.closeTo(START + 0.5, 0),
  };
  expect(await find(23, { lines: { pitchX: CELL, pitchY: CELL } })).toMatchObject(expected);
  const lines = { pitchX: CELL, pitchY: CELL, originX: START + 10 * CELL, originY: START };
  expect(await find(23, { lines })).toMatchObject(expected);
});

const found = { cols: 20, rows: 20, pitchX: CELL, pitchY: CELL, originX: START, originY: START };

test.each<[string, Partial<GridGeometry>, object | null]>([
  [
    'another count',
    { cols: 22, pitchX: 40, originX: 40 },
    { cols: 22, rows: 20, isCounted: true, rulerFixed: false },
  ],
  ['the same lattice', { cols: 20, pitchX: 40, originX: 84 }, null],
  [
    'a lattice a fifth of a cell off',
    { rows: 20, pitchY: 40, originY: 88 },
    { originY: 88, rulerFixed: true },
  ],
  ['another pitch', { cols: 22, pitchX: 43, originX: 40 }, null],
  ['cells outside the picture', { cols: 24, pitchX: 40, originX: 80 }, null],
])('numbers on the rulers that say %s', (_, printed, expected) => {
  const adopted = adoptPrinted({ w: SIZE, h: SIZE }, found, printed);
  if (expected) expect(adopted).toMatchObject(expected);
  else expect(adopted).toBeNull();
});
