import { drawAnyChart } from '../../training/charts/any-chart.ts';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import { Random } from '../../training/charts/random.ts';
import type { Chart } from '../../training/charts/truth.ts';
import { createContext } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import type { ModelSession, ModelSessions } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import { nodeHost } from '../node/host.ts';
import { GC } from './features.ts';
import { isLattice } from './geometry.ts';
import { locate } from './locate.ts';

/** Far from the seeds of trainings and other benches. */
const FIRST_SEED = 0x10ca_0000;
const CHARTS = 200;

/** The search as it is, and without one stage at a time. */
const VARIANTS: Record<string, Record<string, string>> = {
  'all stages': {},
  'without the refit to printed lines': { LINE_REFINE_OFF: '1' },
  'without the half-pitch guard': { GRID_PITCH2X: '0' },
  'without the rescue of strips': { STRIP_RESCUE_OFF: '1' },
  'without the second box model': { GRIDCROP_OFF: '1' },
  'answering the box moved to the beads': { BOUND_HEUR: '1' },
};

/** Charts of 16 to 150 cells a side that fit the boundary model's canvas with their margins. */
function* freshCharts(): Generator<Chart> {
  const faces = heldOutFaces();
  for (let seed = FIRST_SEED, drawn = 0; drawn < CHARTS; seed++) {
    const random = new Random(seed);
    const cols = Math.round(random.size(16, 150));
    const rows = Math.round(Math.min(150, Math.max(16, cols * random.size(0.6, 1.7))));
    const chart = drawAnyChart(random, faces, { cols, rows });
    const { pitchX, pitchY } = chart.truth.lattice;
    if (Math.max(chart.picture.w / pitchX, chart.picture.h / pitchY) >= GC - 1) continue;
    drawn++;
    yield chart;
  }
}

interface Misses {
  counts: boolean;
  origin: number;
  end: number;
}

/** How far a lattice begins and ends from the true one, in pixels. */
function missesOf(found: GridGeometry, truth: GridGeometry): Misses {
  const x = found.originX - truth.originX;
  const y = found.originY - truth.originY;
  const right = x + found.cols * found.pitchX - truth.cols * truth.pitchX;
  const bottom = y + found.rows * found.pitchY - truth.rows * truth.pitchY;
  return {
    counts: found.cols !== truth.cols || found.rows !== truth.rows,
    origin: Math.max(Math.abs(x), Math.abs(y)),
    end: Math.max(Math.abs(right), Math.abs(bottom)),
  };
}

async function measureAccuracy(models: ModelSessions): Promise<void> {
  const found = Object.entries(VARIANTS).map(([name, env]) => ({
    name,
    ctx: createContext({ ...nodeHost, env }),
    misses: [] as Misses[],
  }));
  for (const { picture, truth } of freshCharts()) {
    for (const { ctx, misses } of found) {
      const located = await locate(ctx, models, picture.rgb, picture.w, picture.h);
      if (isLattice(located)) misses.push(missesOf(located, truth.lattice));
    }
  }
  const percent = (part: unknown[]) => `${((100 * part.length) / CHARTS).toFixed(1).padStart(5)} %`;
  for (const { name, misses } of found) {
    const exact = misses.filter(({ counts }) => !counts);
    const placed = exact.filter(({ origin, end }) => origin <= 2 && end <= 3);
    const close = exact.filter(({ origin, end }) => Math.max(origin, end) <= 0.5);
    console.log(
      `  ${name.padEnd(40)} columns and rows exact ${percent(exact)}, in place too ${percent(placed)}, within half a pixel ${percent(close)}`,
    );
  }
}

/** A chart in the middle of a white sheet, as large as pictures get. */
function largePicture(seed: number): PixelImage {
  const size = 3000;
  const random = new Random(seed);
  const look = chooseLook(random, heldOutFaces(), { cols: 90, rows: 90, pitch: 28, legend: 'none' });
  const { rgb, w, h } = drawPage(random, look).picture;
  const sheet = { rgb: new Uint8Array(size * size * 3).fill(255), w: size, h: size };
  const left = Math.max(0, (size - w) >> 1);
  const top = Math.max(0, (size - h) >> 1);
  for (let y = 0; y < Math.min(h, size); y++) {
    const row = rgb.subarray(y * w * 3, (y * w + Math.min(w, size)) * 3);
    sheet.rgb.set(row, ((top + y) * size + left) * 3);
  }
  return sheet;
}

/** How long a search takes on large pictures, as a whole and in its models: the median of several runs for each. */
async function measureTime(models: ModelSessions): Promise<void> {
  const ctx = createContext(nodeHost);
  let running = 0;
  let since = 0;
  let inModels = 0;
  // Two models may run at once; their time counts once.
  const timed = (model: ModelSession): ModelSession => ({
    async run(inputs) {
      if (!running++) since = performance.now();
      const outputs = await model.run(inputs);
      if (!--running) inModels += performance.now() - since;
      return outputs;
    },
  });
  const { grid, gridOld, bound, gridcrop } = models;
  const timedModels = {
    ...models,
    grid: timed(grid),
    gridOld: timed(gridOld),
    bound: timed(bound),
    gridcrop: gridcrop && timed(gridcrop),
  };
  const times: { all: number; models: number; ratio: number }[] = [];
  for (let seed = FIRST_SEED; seed < FIRST_SEED + 8; seed++) {
    const { rgb, w, h } = largePicture(seed);
    const runs: typeof times = [];
    for (let i = 0; i < 15; i++) {
      inModels = 0;
      const start = performance.now();
      await locate(ctx, timedModels, rgb, w, h);
      const all = performance.now() - start;
      runs.push({ all, models: inModels, ratio: all / inModels });
    }
    times.push(middleOf(runs));
  }
  const { all, models: inside, ratio } = middleOf(times);
  const most = Math.max(...times.map((time) => time.ratio));
  console.log(
    `  3000 × 3000 pixels: ${all.toFixed(0)} ms, ${inside.toFixed(0)} of them in models; ${ratio.toFixed(2)} times their time, at most ${most.toFixed(2)}`,
  );
}

const middleOf = <Time extends { ratio: number }>(times: Time[]): Time =>
  times.sort((a, b) => a.ratio - b.ratio)[times.length >> 1];

export async function bench(): Promise<void> {
  const models = await getSessions(createContext(nodeHost));
  // First: once a JPEG was decoded, the process checks every access to its arrays, and all of this takes a fifth longer.
  await measureTime(models);
  await measureAccuracy(models);
}
