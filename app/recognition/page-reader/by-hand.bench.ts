/*
 * Scores the hand-aligned page reader, and on request the engine, against generated charts whose
 * codes are known. For every kind of chart and every reader, the bench makes the charts, times
 * each read and compares the grid with the truth cell by cell, then prints one row. Page readers
 * get picture and lattice shrunk together by onPage, while engine readers get the chart's full
 * picture. Grids and truth share one cell order, so an index alone pairs them.
 */
import { codeKey } from '../../../lane/colour/codes.ts';
import { createEngine } from '../../../lane/engine.ts';
import type { GridGeometry } from '../../../lane/geometry/lattice.ts';
import type { PixelImage } from '../../../lane/image/types.ts';
import { nodeHost } from '../../../lane/node/host.ts';
import { TEST_KINDS, testCharts } from '../../../training/charts/test-charts.ts';
import type { Chart } from '../../../training/charts/truth.ts';
import type { Pixels } from './print.ts';
import { readByHand } from './read.ts';

const LONGEST_SIDE = 2000;

/** The chart as the page has it: never larger than the copy that people align. */
export function onPage({ picture, truth }: Chart) {
  const { w, h, rgb } = picture;
  const shrink = Math.min(1, LONGEST_SIDE / Math.max(w, h));
  const [width, height] = [Math.round(w * shrink), Math.round(h * shrink)];
  // The loop below writes only three of four bytes, so this fill is what makes the pixels opaque.
  // Cell sampling skips those with an alpha of 128 or less.
  const data = new Uint8ClampedArray(4 * width * height).fill(255);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // Each new pixel averages the box of old ones that it touches. From 3000 to 2000 columns, x
      // = 1 takes columns 1 and 2, and x = 0 takes 0 and 1, so neighbours may share a column.
      const [left, right] = [Math.floor((x * w) / width), Math.max(1, Math.ceil(((x + 1) * w) / width))];
      const [top, bottom] = [Math.floor((y * h) / height), Math.max(1, Math.ceil(((y + 1) * h) / height))];
      for (let channel = 0; channel < 3; channel++) {
        let sum = 0;
        for (let row = top; row < bottom; row++) {
          for (let column = left; column < right; column++) sum += rgb[3 * (row * w + column) + channel];
        }
        data[4 * (y * width + x) + channel] = sum / ((right - left) * (bottom - top));
      }
    }
  }
  const { originX, originY, pitchX, pitchY, cols, rows } = truth.lattice;
  // Taken from the rounded sizes, not from shrink, so that the lattice fits the pixels that were
  // really made, separately in each direction.
  const [across, down] = [width / w, height / h];
  const lattice = {
    originX: originX * across,
    originY: originY * down,
    pitchX: pitchX * across,
    pitchY: pitchY * down,
    cols,
    rows,
  };
  return { picture: { data, width, height } as Pixels, lattice, anchors: null };
}

/**
 * In cells, at the far edge. With 50 columns, chart 0 stretches pitchX by 0.33 / 50, so the error
 * grows from nothing at the origin to 0.33 of a cell.
 */
const OFF = [0.33, -0.33, 0.2, -0.1];

/** The same lattice as a hand lays it: its far end is off by up to a third of a cell. */
const laidByHand = (lattice: GridGeometry, chart: number): GridGeometry => ({
  ...lattice,
  pitchX: lattice.pitchX * (1 + OFF[chart % 4] / lattice.cols),
  pitchY: lattice.pitchY * (1 - OFF[(chart + 1) % 4] / lattice.rows),
});

type Grid = readonly (string | null)[];
type Reader = (chart: Chart, number: number) => Grid | Promise<Grid>;

const PAGE: Record<string, Reader> = {
  'page, true lattice': (chart) => readByHand(onPage(chart)).grid,
  'page, laid by hand': (chart, number) => {
    const page = onPage(chart);
    return readByHand({ ...page, lattice: laidByHand(page.lattice, number) }).grid;
  },
};

/** The engine, with its own lattice and with a hand's. */
function engineReaders(): Record<string, Reader> {
  // Shared by all reads: the decoders ignore the bytes they get and hand out this picture. Reads
  // must therefore be awaited one after another.
  let picture: PixelImage;
  const decode = () => picture;
  const decoders = { png: decode, jpeg: decode, libvips: async () => null };
  const engine = createEngine({ ...nodeHost, decoders });
  const read = async (chart: Chart, lattice?: GridGeometry): Promise<Grid> => {
    picture = chart.picture;
    const { cols, rows } = chart.truth.lattice;
    const answer = await engine.recognize(new Uint8Array(), lattice);
    // A failed answer or one of another size becomes an empty grid. Its entries are undefined,
    // which equals neither a code nor null, so empty cells count as missed too.
    return answer.ok && answer.cols === cols && answer.rows === rows
      ? answer.grid.map((code) => code && codeKey(code))
      : [];
  };
  return {
    'engine, its own lattice': (chart) => read(chart),
    'engine, laid by hand': (chart, number) => read(chart, laidByHand(chart.truth.lattice, number)),
  };
}

/**
 * Prints how many beads are read right by the page alone, and how many empty cells it leaves empty. After the bench's
 * name may stand a part of the kinds' names, how many charts of each, a seed, and "engine" for the engine's second read.
 */
export async function bench(part = '', charts = '20', seed = '0', withEngine = ''): Promise<void> {
  const readers = { ...PAGE, ...(withEngine && engineReaders()) };
  console.log('charts'.padEnd(20), 'reader'.padEnd(24), 'beads right   empty right   s for 10,000 cells');
  const wanted = part ? TEST_KINDS.filter((kind) => kind.includes(part)) : (['clean', 'typical'] as const);
  for (const kind of wanted) {
    for (const [name, read] of Object.entries(readers)) {
      const sum = { beads: 0, right: 0, empty: 0, bare: 0, seconds: 0, cells: 0 };
      // Starts again for each reader, so that the hand's error for the nth chart is the same for
      // page and engine.
      let number = 0;
      for (const chart of testCharts(Number(charts), kind, Number(seed))) {
        // Making the chart is not timed, but shrinking it is, as that happens within the page
        // readers.
        const start = performance.now();
        const grid = await read(chart, number++);
        sum.seconds += (performance.now() - start) / 1000;
        chart.truth.codes.forEach((code, i) => {
          sum[code ? 'beads' : 'empty']++;
          if (grid[i] === code) sum[code ? 'right' : 'bare']++;
        });
        sum.cells += chart.truth.codes.length;
      }
      // With nothing to count, the divisor 1 gives 0.0 % instead of NaN.
      const percent = (count: number, of: number) => `${((100 * count) / Math.max(1, of)).toFixed(1)} %`;
      const figures = [
        percent(sum.right, sum.beads).padStart(11),
        percent(sum.bare, sum.empty).padStart(13),
        ((sum.seconds / sum.cells) * 10_000).toFixed(2).padStart(20),
      ];
      console.log(kind.padEnd(20), name.padEnd(24), figures.join(' '));
    }
  }
}
