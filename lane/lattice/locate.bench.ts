import { createHash } from 'node:crypto';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import { Random } from '../../training/charts/random.ts';
import { TEST_KINDS, type TestKind, testCharts } from '../../training/charts/test-charts.ts';
import type { Chart } from '../../training/charts/truth.ts';
import {
  drawnHost,
  rememberingModels,
  type Switches,
  wordsAndSwitches,
} from '../../training/measure/drawn.ts';
import { percent, total } from '../../training/measure/figures.ts';
import { codeKey } from '../colour/codes.ts';
import { createContext } from '../core/context.ts';
import { getSessions } from '../core/model-sessions.ts';
import type { ModelSession, ModelSessions } from '../core/sessions.ts';
import type { Reading, Stage } from '../driver/reading.ts';
import { recognizeOpenly } from '../driver/run.ts';
import { cellRead } from '../driver/stages/cell-read.ts';
import { geometry } from '../driver/stages/geometry.ts';
import type { RunGrid } from '../driver/state.ts';
import type { PixelImage } from '../image/types.ts';
import { nodeHost } from '../node/host.ts';
import { locate } from './locate.ts';

/** Far from the seeds of trainings and other benches. */
const FIRST_SEED = 0x10ca_0000;

/** What finds a chart's cells, and the switch that leaves each out. */
const STAGES: Record<string, Switches> = {
  'refit to printed lines': { LINE_REFINE_OFF: '1' },
  'half-pitch guard': { GRID_PITCH2X: '0' },
  'rescue of strips': { STRIP_RESCUE_OFF: '1' },
  'second box model': { GRIDCROP_OFF: '1' },
  'lattice by beads': { BEAD_GRID: '0' },
  'closer look at corners': { FS_RETRY_OFF: '1' },
  'rows follow print': { ROWCALIB_OFF: '1' },
  'origin follows codes': { OYCALIB_OFF: '1' },
  'columns follow print': { COLCALIB: '0' },
  'chips cut off': { SWALLOW_STRIP: '0' },
  'rulers cut off': { TOP_RULER_TRIM: '0' },
  'noise at edges emptied': { EDGE_PURGE: '0' },
};
/** Those of them that change how a found lattice is read. */
const READING = ['TOP_RULER_TRIM', 'EDGE_PURGE'];

interface Found {
  /** As many columns and rows as the chart has. */
  exact: number;
  /** Its first and last lines where the chart's are, to 2 and 3 pixels. */
  placed: number;
  /** All of them to half a pixel. */
  close: number;
  /** Beads whose code was read right before any correction; the lattice cuts others. */
  beads: number;
}

function compare({ answer }: Reading, { truth: { lattice, codes } }: Chart): Found {
  if (!answer.ok || answer.cols !== lattice.cols || answer.rows !== lattice.rows) {
    return { exact: 0, placed: 0, close: 0, beads: 0 };
  }
  // Large pictures are read smaller.
  const [x, y] = [
    answer.originX / answer.scale - lattice.originX,
    answer.originY / answer.scale - lattice.originY,
  ];
  const origin = Math.max(Math.abs(x), Math.abs(y));
  const right = x + answer.cols * (answer.pitchX / answer.scale - lattice.pitchX);
  const bottom = y + answer.rows * (answer.pitchY / answer.scale - lattice.pitchY);
  const end = Math.max(Math.abs(right), Math.abs(bottom));
  return {
    exact: 1,
    placed: Number(origin <= 2 && end <= 3),
    close: Number(Math.max(origin, end) <= 0.5),
    beads: codes.filter((code, i) => code && codeKey(answer.grid[i] ?? '') === code).length,
  };
}

/** Finds the cells of drawn charts and reads them once; `env` may be changed between two of them. */
function createFinder(switches: Switches) {
  const { drawn, host } = drawnHost(switches);
  const { openModel, forget: forgetAnswers } = rememberingModels(host);
  const ctx = createContext({ ...host, openModel, log: () => {} });
  // Most stages leave a chart's lattice as it is: its cells are read once.
  const grids = new Map<string, RunGrid>();
  const readOnce: Stage = async (ctx, run) => {
    const { rgb, w } = run.picture;
    const start = JSON.stringify([run.grid, w, READING.map((name) => host.env[name])]);
    const key = createHash('sha1').update(rgb).update(start).digest('base64');
    const known = grids.get(key);
    if (known) run.grid = known;
    else await cellRead(ctx, run);
    grids.set(key, run.grid);
  };
  const find = async (chart: Chart): Promise<Found> => {
    drawn.picture = chart.picture;
    const stages = { geometry, 'cell-read': readOnce };
    return compare(await recognizeOpenly(ctx, new Uint8Array(), null, stages), chart);
  };
  const forget = () => {
    forgetAnswers();
    grids.clear();
  };
  return { env: host.env, find, forget };
}

async function measureKind(kind: TestKind, charts: Iterable<Chart>, switches: Switches): Promise<void> {
  const { find, forget } = createFinder(switches);
  const found: Found[] = [];
  let beads = 0;
  for (const chart of charts) {
    found.push(await find(chart));
    beads += chart.truth.codes.filter(Boolean).length;
    forget();
  }
  const sum = total(found);
  const shares = [sum.exact, sum.placed, sum.close].map((part) => percent(part, found.length).padStart(9));
  console.log(
    `  ${kind.padEnd(30)} size exact ${shares[0]}, in place too ${shares[1]}, to half a pixel ${shares[2]}, beads read ${percent(sum.beads, beads)}`,
  );
}

/** What a stage changes: the charts whose size it makes right or wrong, by their number, and the beads read. */
interface Change {
  won: number[];
  cost: number[];
  beadsWon: number;
  beadsCost: number;
}

/** Prints which sizes and beads each stage wins, and which would be right without it. */
async function measureStages(kind: TestKind, charts: Iterable<Chart>, switches: Switches): Promise<void> {
  const { env, find, forget } = createFinder(switches);
  const changes = Object.keys(STAGES).map((): Change => ({ won: [], cost: [], beadsWon: 0, beadsCost: 0 }));
  let number = 0;
  let exact = 0;
  for (const chart of charts) {
    const whole = await find(chart);
    exact += whole.exact;
    for (const [i, off] of Object.values(STAGES).entries()) {
      const before = { ...env };
      Object.assign(env, off);
      const without = await find(chart);
      for (const key in off) env[key] = before[key];
      const change = changes[i];
      if (whole.exact > without.exact) change.won.push(number);
      if (whole.exact < without.exact) change.cost.push(number);
      change.beadsWon += Math.max(0, whole.beads - without.beads);
      change.beadsCost += Math.max(0, without.beads - whole.beads);
    }
    number++;
    forget();
  }
  console.log(`  ${kind}, ${exact} of ${number} sizes exact`);
  const listed = (charts: number[]) => (charts.length ? `${charts.length} (${charts.join(' ')})` : '0');
  for (const [i, name] of Object.keys(STAGES).entries()) {
    const { won, cost, beadsWon, beadsCost } = changes[i];
    if (!(won.length + cost.length + beadsWon + beadsCost)) continue;
    console.log(
      `    ${name.padEnd(26)} sizes won ${listed(won)}, cost ${listed(cost)}; beads won ${beadsWon}, cost ${beadsCost}`,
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
    const picture = largePicture(seed);
    const runs: typeof times = [];
    for (let i = 0; i < 15; i++) {
      inModels = 0;
      const start = performance.now();
      await locate(ctx, timedModels, picture);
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

/**
 * Prints per kind of chart how often its cells are found, and how long a search takes on large pictures. After the
 * bench's name may stand a part of the kinds' names, how many charts of each, a seed, and switches of the engine. With
 * "stages" before them, what each stage won and cost.
 */
export async function bench(...said: string[]): Promise<void> {
  const { words, switches } = wordsAndSwitches(said);
  // First: once a JPEG was decoded, the process checks every access to its arrays, and all of this takes a fifth longer.
  if (!words.length) await measureTime(await getSessions(createContext(nodeHost)));
  const byStage = words[0] === 'stages';
  const [part = '', charts = '20', seed = '0'] = byStage ? words.slice(1) : words;
  const measure = byStage ? measureStages : measureKind;
  for (const kind of TEST_KINDS.filter((name) => name.includes(part))) {
    await measure(kind, testCharts(Number(charts), kind, Number(seed)), switches);
  }
}
