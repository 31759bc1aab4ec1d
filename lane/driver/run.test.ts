/*
 * Runs whole pictures through `recognize` and compares the answers with a chart whose cells are
 * all known. Several tests pass the heart's file but swap the host's decoders, so that the engine
 * sees a long page, a photograph or a blank sheet made in memory. The codes that come back are
 * drawn as letters and compared with `PICTURE`. The models are those that `nodeHost` opens, so
 * lattices that the engine finds are compared within a few pixels.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { Random } from '../../training/charts/random.ts';
import type { RecognitionProgress } from '../core/host.ts';
import { testContext } from '../core/testing.ts';
import { beforeTurn, quarterTurned } from '../image/quarter-turn.ts';
import { straighten } from '../image/straighten.ts';
import { nodeHost } from '../node/host.ts';
import { decodePNG } from '../node/png.ts';
import type { ReadChart } from '../result.ts';
import { recognize } from './run.ts';

/** A chart of 20 × 18 cells of 22 pixels from (40, 60) on: a red heart (F5) with a black outline and some pink. */
const HEART = readFileSync(new URL('./heart.png', import.meta.url));
/**
 * One letter a cell, 20 by 18 with the empty border. The letters other than dots number 196, which
 * is the `filled` that the first test expects. `trim` drops the line break after the opening
 * quote, as `drawn` does with its last one.
 */
const PICTURE = `
....................
....HHHH....HHHH....
...HFFFFH..HFFFFH...
..HFPPFFFHHFFFFFFH..
.HFPPFFFFFFFFFFFFFH.
.HFPFFFFFFFFFFFFFFH.
.HFPFFFFFFFFFFFFFFH.
.HFFFFFFFFFFFFFFFFH.
..HFFFFFFFFFFFFFFH..
..HFFFFFFFFFFFFFFH..
...HFFFFFFFFFFFFH...
....HFFFFFFFFFFH....
.....HFFFFFFFFH.....
......HFFFFFFH......
.......HFFFFH.......
........HFFH........
.........HH.........
....................`.trim();

/**
 * A code that isn't listed here is drawn as "undefined", so a misread cell fails the comparison.
 */
const BEADS: Record<string, string> = { H7: 'H', F5: 'F', F1: 'P' };

/** The grid as a picture like the one above. */
const drawn = ({ grid, cols }: ReadChart) =>
  grid
    .map((code, i) => (code ? BEADS[code] : '.') + ((i + 1) % cols ? '' : '\n'))
    .join('')
    .trim();

/**
 * `env` holds settings as strings; members of `host` replace those of `nodeHost`, with `decoders`
 * replaced as a whole.
 */
const ctx = (env?: Record<string, string>, host = {}) => testContext(env, { ...nodeHost, ...host });

test('a chart becomes its grid of codes, and tells how far it is', async () => {
  const events: RecognitionProgress[] = [];
  const chart = (await recognize(
    ctx({}, { progress: (event: RecognitionProgress) => events.push(event) }),
    HEART,
  )) as ReadChart;
  expect(drawn(chart)).toBe(PICTURE);
  expect(chart).toMatchObject({
    ok: true,
    cols: 20,
    rows: 18,
    filled: 196,
    lowConfidence: true,
    imageW: 520,
    scale: 1,
  });
  expect(Math.hypot(chart.originX - 40, chart.originY - 60)).toBeLessThan(2);
  // Events without counts give undefined, the start of the reading gives 0 and its end true. An
  // event halfway would give false and fail, as the list is compared as a whole.
  expect(events.map(({ stage, done, total }) => [stage, done && done === total])).toEqual([
    ['prep', undefined],
    ['lane:locate', undefined],
    ['read', 0],
    ['read', true],
  ]);
});

// The heart's lattice starts at (40, 60) and is pasted 5200 rows down, so it begins at y = 5260.
// The lattice laid by hand is one pixel off both ways, about 1.4 in all, and so within the 2
// allowed.
test.each([
  ['found', null],
  ['laid by a person', { originX: 41, originY: 5261, pitchX: 22, pitchY: 22, cols: 20, rows: 18 }],
])(
  'a chart on a page so long that the engine shrinks it is read in its full size, its lattice %s',
  async (_, lattice) => {
    const heart = decodePNG(HEART, 1e9);
    const [h, top] = [9000, 5200];
    const rgb = new Uint8Array(3 * heart.w * h).fill(255);
    // Three bytes a pixel, row after row: as the page is as wide as the heart, one copy places all
    // its rows.
    rgb.set(heart.rgb, 3 * heart.w * top);
    const page = { rgb, w: heart.w, h };
    const chart = (await recognize(ctx({}, { decoders: { png: () => page } }), HEART, lattice)) as ReadChart;
    expect(drawn(chart)).toBe(PICTURE);
    expect(chart).toMatchObject({ imageW: heart.w, imageH: h, scale: 1 });
    expect(Math.hypot(chart.originX - 40, chart.originY - top - 60)).toBeLessThan(2);
  },
);

test.each([0, 1, 2])(
  'a photograph taken at a slant reads the same, its lattice lies over the picture as taken; on its side %i times',
  async (quarters) => {
    const slant = { upright: { slope: 0.05, spread: 1e-4 }, level: { slope: -0.04, spread: -5e-5 } };
    const upright = straighten(decodePNG(HEART, 1e9), slant);
    const photo = quarterTurned(upright, quarters);
    const chart = (await recognize(ctx({}, { decoders: { png: () => photo } }), HEART)) as ReadChart;
    expect(drawn(chart)).toBe(PICTURE);
    // Corners come back in the pixels of the turned photo; this maps them back, so that one list
    // of expected corners serves every turn.
    const onUpright = beforeTurn(upright.w, upright.h, quarters);
    const slanted = [48, 50, 496, 64, 467, 462, 37, 441];
    // A precision of -1 allows each coordinate to be off by less than 5 pixels.
    expect(chart.corners?.flatMap(([x, y]) => onUpright(x, y))).toEqual(
      slanted.map((at) => expect.closeTo(at, -1)),
    );
  },
);

test('a lattice that a person laid on a chart photographed on its side is read upright', async () => {
  const photo = quarterTurned(decodePNG(HEART, 1e9), 3);
  // On its side the chart has 18 columns and 20 rows. Its right edge, at 40 + 20 × 22 = 480, has
  // become the top edge, at `photo.h` - 480; the lattice is laid one pixel off that.
  const lattice = { originX: 61, originY: photo.h - 481, pitchX: 22, pitchY: 22, cols: 18, rows: 20 };
  const chart = (await recognize(ctx({}, { decoders: { png: () => photo } }), HEART, lattice)) as ReadChart;
  expect(drawn(chart)).toBe(PICTURE);
});

test('a lattice that a person confirmed is taken as given', async () => {
  // Starts one cell in from the left and the top. The 3.9 columns are cut to 3, which with 4 rows
  // makes the 12 cells expected below.
  const part = { originX: 62, originY: 82, pitchX: 22, pitchY: 22, cols: 3.9, rows: 4 };
  const chart = (await recognize(ctx(), HEART, part)) as ReadChart;
  expect(chart.grid).toEqual([null, null, null, null, null, 'H7', null, 'H7', 'F5', 'H7', 'F5', 'F1']);
  // Half the picture's 520 pixels, so the answer's lattice is halved too: 62 becomes 31 and 22
  // becomes 11, while the columns stay 3.
  const shrunk = await recognize(ctx({ MAX_LONG_EDGE: '260' }), HEART, part);
  expect(shrunk).toMatchObject({ scale: 0.5, cols: 3, originX: 31, pitchX: 11 });
});

// The second lattice has no columns or rows, so it is dropped and the grid is searched for. Its
// pitch above zero still marks the run as `byLines`, and that keeps the bead detector from being
// run.
test.each([
  ['is searched for beads', null, true],
  [
    'is not when a pitch came without a size',
    { originX: 0, originY: 0, pitchX: 12, pitchY: 12, cols: 0, rows: 0 },
    false,
  ],
])('a page without lines %s', async (_, given, isSearched) => {
  let looks = 0;
  const openModel: typeof nodeHost.openModel = async (path, options) => {
    const model = await nodeHost.openModel(path, options);
    const run: typeof model.run = (inputs) => {
      // Counts runs, not openings: a model may be opened without ever looking at the page.
      if (path.includes('bcdet')) looks++;
      return model.run(inputs);
    };
    return { ...model, run };
  };
  const blank = { rgb: new Uint8Array(3e5).fill(255), w: 500, h: 200 };
  await recognize(ctx({}, { openModel, decoders: { png: () => blank } }), HEART, given);
  expect(looks > 0).toBe(isSearched);
});

// The chart has 20 × 18 = 360 cells, one more than the cap of 359 lets through.
test.each([
  [
    'no chart',
    { decoders: { png: () => ({ rgb: new Uint8Array(3e5).fill(255), w: 500, h: 200 }) } },
    {},
    { reason: 'locate_failed', imageW: 500, imageH: 200 },
  ],
  [
    'too many cells',
    {},
    { SIZE_CAP_CELLS: '359' },
    { reason: 'grid_too_large', cols: 20, rows: 18, maxCells: 359 },
  ],
])('%s: a refusal that says why', async (_, host, env, expected) => {
  expect(await recognize(ctx(env, host), HEART)).toMatchObject({ ok: false, ...expected });
});

test.each([8, 64])('noise is never taken for a chart of no cells (%i)', async (seed) => {
  const random = new Random(seed);
  const [w, h] = [random.whole(30, 60), random.whole(30, 60)];
  const rgb = Uint8Array.from({ length: 3 * w * h }, () => 255 * random.whole(0, 1));
  const decode = () => ({ rgb, w, h });
  // Both decoders give the noise, since the file handed over is empty and has no format of its
  // own.
  const decoders = { png: decode, jpeg: decode, libvips: async () => null };
  const answer = await recognize(ctx({}, { decoders }), new Uint8Array());
  // Either outcome will do, a refusal or a chart, as long as a chart has at least one cell.
  expect(answer.ok === false || answer.cols * answer.rows).toBeTruthy();
});
