import { normCode } from '../../lane/colour/codes.ts';
import { createContext } from '../../lane/core/context.ts';
import { createEngine } from '../../lane/engine.ts';
import type { LaneFullResult } from '../../lane/phone/result.ts';
import type { ReadChart } from '../../lane/result.ts';
import { Random } from '../../training/charts/random.ts';
import { TEST_KINDS, testCharts } from '../../training/charts/test-charts.ts';
import type { Chart, ChartTruth } from '../../training/charts/truth.ts';
import { photographed } from '../../training/charts/wear.ts';
import { drawnHost, type Switches, wordsAndSwitches } from '../../training/measure/drawn.ts';
import { total } from '../../training/measure/figures.ts';
import { type CorrectionFigures, measureStages } from '../../training/measure/stages.ts';
import { createPhoneReader } from '../phone/lane/in-process.ts';
import { isDoubted, reviewOf } from './review.ts';
import { judge } from './verdict.ts';

const DEGREE = Math.PI / 180;

/** Charts photographed up to so many degrees askew, on a ground of their own paper. */
function* heldAskew(count: number, seed: number, degrees: number): Generator<Chart> {
  let at = seed * 0x1000;
  for (const chart of testCharts(count, 'clean', seed)) {
    const { picture, truth } = chart;
    const cells = Math.max(picture.w, picture.h) / 2 / truth.lattice.pitchX;
    yield photographed(new Random(at++), chart, (cells * degrees * DEGREE) / 0.6);
  }
}

type Draw = (count: number, seed: number) => Iterable<Chart>;

const KINDS: Record<string, Draw> = {
  ...Object.fromEntries(
    TEST_KINDS.map((kind): [string, Draw] => [kind, (count, seed) => testCharts(count, kind, seed)]),
  ),
  'photographed, up to 1° askew': (count, seed) => heldAskew(count, seed, 1),
  'photographed, up to 20° askew': (count, seed) => heldAskew(count, seed, 20),
};

interface Reading {
  /** As many columns and rows as the chart has. */
  exact: boolean;
  beads: number;
  right: number;
  /** Beads read where the chart has none. */
  invented: number;
  seconds: number;
  /** The app would show the grid without a word of warning, but for what it says of every chart without a key. */
  calledGood: boolean;
}

/** Reads charts by the whole road from picture to grid, and compares with what they show. */
function createReader(switches: Switches) {
  const { drawn, host } = drawnHost(switches);
  const engine = createEngine(host);
  return async (chart: Chart): Promise<Reading> => {
    drawn.picture = chart.picture;
    const start = performance.now();
    const reading = await engine.recognizeOpenly(new Uint8Array());
    const seconds = (performance.now() - start) / 1000;
    const answer = judge(reading);
    const isRead = answer.ok && 'readFailed' in answer && !answer.readFailed;
    const calledGood = isRead && !reading.run.grid.isSizeDoubted;
    return { ...compare(reading.answer, chart), seconds, calledGood };
  };
}

/** The same by the phone's own engine, which gives up charts that it isn't sure of. */
function createPhoneBench(switches: Switches) {
  const read = createPhoneReader(switches);
  return async (chart: Chart): Promise<Reading> => {
    const start = performance.now();
    const answer = (await read(chart.picture).catch(() => null)) as LaneFullResult | null;
    const seconds = (performance.now() - start) / 1000;
    const calledGood = answer !== null && !reviewOf(answer).readFailed && !isDoubted(answer);
    return { ...compare(answer ?? { ok: false }, chart), seconds, calledGood };
  };
}

type Grid = Pick<ReadChart, 'cols' | 'rows' | 'grid'>;
type Found = ({ ok: true } & Grid) | { ok: false };

/** A grid that begins some columns or rows off still shows its beads beside the right ones: 0, 1, -1, 2 … 6, -6. */
const SHIFTS = Array.from({ length: 13 }, (_, i) => Math.ceil(i / 2) * (i % 2 ? 1 : -1));

function compare(found: Found, { truth }: Chart) {
  const { cols, rows } = truth.lattice;
  const beads = truth.codes.filter(Boolean).length;
  if (!found.ok) return { exact: false, beads, right: 0, invented: 0 };
  const shifted = SHIFTS.flatMap((x) => SHIFTS.map((y) => compareCells(found, truth, x, y)));
  const closest = shifted.reduce((best, one) => (one.right > best.right ? one : best));
  return { exact: found.cols === cols && found.rows === rows, beads, ...closest };
}

/** How many beads a found grid shows rightly, and how many too many, if its first cell is the chart's at (left, top). */
function compareCells(found: Grid, { lattice, codes }: ChartTruth, left: number, top: number) {
  let [right, invented] = [0, 0];
  for (const [i, read] of found.grid.entries()) {
    if (!read) continue;
    const x = (i % found.cols) + left;
    const y = Math.floor(i / found.cols) + top;
    const isInside = x >= 0 && y >= 0 && x < lattice.cols && y < lattice.rows;
    const code = isInside ? codes[y * lattice.cols + x] : null;
    if (!code) invented++;
    else if (normCode(read) === code) right++;
  }
  return { right, invented };
}

/** Prints for each kind of chart what every correction of the read grid won and what it cost, in beads. */
async function benchStages(switches: Switches, part = '', charts = '20', seed = '0'): Promise<void> {
  const { drawn, host } = drawnHost(switches);
  const context = createContext({ ...host, log: () => {} });
  for (const [kind, draw] of kindsNamed(part)) {
    const figures: CorrectionFigures[] = [];
    for (const chart of draw(Number(charts), Number(seed))) {
      drawn.picture = chart.picture;
      const measured = await measureStages(context, chart, new Uint8Array());
      if (measured) figures.push(measured);
    }
    if (!figures.length) continue;
    const { beads, readMs, before, after } = total(figures.map(({ stages, ...rest }) => rest));
    const seconds = (readMs / 1000 / figures.length).toFixed(1);
    console.log(
      `${kind}: ${figures.length} charts read in ${seconds} s each; of ${beads} beads wrong before ${before}, after ${after}`,
    );
    for (const name of Object.keys(figures[0].stages)) {
      const { won, cost, milliseconds } = total(figures.map(({ stages }) => stages[name]));
      const time = (milliseconds / figures.length).toFixed(0);
      console.log(`  ${name.padEnd(14)} won ${won}, cost ${cost}, ${time} ms a chart`);
    }
  }
}

const kindsNamed = (part: string) => Object.entries(KINDS).filter(([name]) => name.includes(part));

/**
 * Prints per kind of chart how many sizes and beads are right, and how many beads were read in empty cells; a column
 * missing or too many at an edge makes no other bead wrong. After the bench's name may stand a part of the kinds' names,
 * how many charts of each, and a seed for others than last time. With "stages" before them, what each stage that
 * corrects the grid did; with "phone", how phones read by themselves. The engine's switches can be set among them, as in
 * "TOP_RULER_TRIM=0".
 */
export async function bench(...said: string[]): Promise<void> {
  const { words, switches } = wordsAndSwitches(said);
  if (words[0] === 'stages') return benchStages(switches, ...words.slice(1));
  const isPhone = words[0] === 'phone';
  const [part = '', charts = '20', seed = '0'] = isPhone ? words.slice(1) : words;
  const read = isPhone ? createPhoneBench(switches) : createReader(switches);
  const columns = [
    'exact',
    'though doubted',
    'refused',
    'WRONG, called good',
    'beads right',
    'invented',
    's a chart',
  ];
  console.log('charts'.padEnd(32), ...columns.map((column) => column.padStart(column.length + 2)));
  for (const [kind, draw] of kindsNamed(part)) {
    const readings: Reading[] = [];
    for (const chart of draw(Number(charts), Number(seed))) readings.push(await read(chart));
    const sum = (value: (reading: Reading) => number) =>
      readings.reduce((total, reading) => total + value(reading), 0);
    const beadsRight = (100 * sum(({ right }) => right)) / sum(({ beads }) => beads);
    const figures = [
      sum(({ exact }) => Number(exact)),
      sum(({ exact, calledGood }) => Number(exact && !calledGood)),
      sum(({ exact, calledGood }) => Number(!exact && !calledGood)),
      sum(({ exact, calledGood }) => Number(!exact && calledGood)),
      `${beadsRight.toFixed(1)} %`,
      sum(({ invented }) => invented),
      (sum(({ seconds }) => seconds) / readings.length).toFixed(2),
    ];
    console.log(
      kind.padEnd(32),
      ...figures.map((figure, i) => String(figure).padStart(columns[i].length + 2)),
    );
  }
}
