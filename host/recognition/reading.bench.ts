import { normCode } from '../../lane/colour/codes.ts';
import { createContext } from '../../lane/core/context.ts';
import { recognizeOpenly } from '../../lane/driver/run.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import { nodeHost } from '../../lane/node/host.ts';
import { Random } from '../../training/charts/random.ts';
import { testCharts } from '../../training/charts/test-charts.ts';
import type { Chart } from '../../training/charts/truth.ts';
import { photographed } from '../../training/charts/wear.ts';
import { judge } from './verdict.ts';

const CHARTS = 40;
const DEGREE = Math.PI / 180;

/** Charts photographed up to so many degrees askew. */
function* heldAskew(degrees: number): Generator<Chart> {
  let seed = 0;
  for (const chart of testCharts(CHARTS, 'clean')) {
    const { picture, truth } = chart;
    const cells = Math.max(picture.w, picture.h) / 2 / truth.lattice.pitchX;
    yield photographed(new Random(seed++), chart, (cells * degrees * DEGREE) / 0.6);
  }
}

const KINDS: Record<string, () => Iterable<Chart>> = {
  clean: () => testCharts(CHARTS, 'clean'),
  'few beads at the edges': () => testCharts(CHARTS, 'sparse edges'),
  typical: () => testCharts(CHARTS, 'typical'),
  'small print': () => testCharts(CHARTS, 'small print'),
  'photographed, up to 1° askew': () => heldAskew(1),
  'photographed, up to 20° askew': () => heldAskew(20),
};

interface Reading {
  /** As many columns and rows as the chart has. */
  exact: boolean;
  beads: number;
  right: number;
  seconds: number;
  /** The app would show the grid without a word of warning. */
  calledGood: boolean;
}

/** Reads charts by the whole road from picture to grid, and compares with what they show. */
function createReader() {
  let picture: PixelImage;
  const decode = () => picture;
  const engine = createContext({
    ...nodeHost,
    decoders: { png: decode, jpeg: decode, libvips: async () => null },
  });
  return async (chart: Chart): Promise<Reading> => {
    picture = chart.picture;
    const start = performance.now();
    const reading = await recognizeOpenly(engine, new Uint8Array());
    const seconds = (performance.now() - start) / 1000;
    const answer = judge(reading);
    const calledGood = answer.ok && 'readFailed' in answer && !answer.readFailed;
    return { ...compare(reading.answer, chart), seconds, calledGood };
  };
}

function compare(found: Awaited<ReturnType<typeof recognizeOpenly>>['answer'], { truth }: Chart) {
  const { lattice, codes } = truth;
  const beads = codes.filter(Boolean).length;
  const exact = found.ok && found.cols === lattice.cols && found.rows === lattice.rows;
  const isRight = (code: string | null, i: number) => exact && code && normCode(found.grid[i] ?? '') === code;
  return { exact, beads, right: codes.filter(isRight).length };
}

/** Prints per kind of chart how many sizes and beads are right; a wrong size counts as all beads wrong. */
export async function bench(): Promise<void> {
  const read = createReader();
  console.log('charts'.padEnd(32), 'size exact  beads right  s a chart  wrong size called good');
  for (const [kind, charts] of Object.entries(KINDS)) {
    const readings: Reading[] = [];
    for (const chart of charts()) readings.push(await read(chart));
    const sum = (value: (reading: Reading) => number) =>
      readings.reduce((total, reading) => total + value(reading), 0);
    const percent = (part: number, whole: number) => `${((100 * part) / whole).toFixed(1)} %`.padStart(10);
    console.log(
      kind.padEnd(32),
      percent(
        sum(({ exact }) => Number(exact)),
        readings.length,
      ),
      percent(
        sum(({ right }) => right),
        sum(({ beads }) => beads),
      ).padStart(12),
      (sum(({ seconds }) => seconds) / readings.length).toFixed(2).padStart(10),
      String(sum(({ exact, calledGood }) => Number(!exact && calledGood))).padStart(10),
    );
  }
}
