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
  const data = new Uint8ClampedArray(4 * width * height).fill(255);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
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

/** Prints how many beads the page's own reader gets right when it is given a chart's true lattice. */
export async function bench(part = '', charts = '20', seed = '0'): Promise<void> {
  console.log('charts'.padEnd(32), 'beads right   empty right   s a chart   s for 10,000 cells');
  const wanted = part ? TEST_KINDS.filter((kind) => kind.includes(part)) : (['clean', 'typical'] as const);
  for (const kind of wanted) {
    const sum = { beads: 0, right: 0, empty: 0, bare: 0, seconds: 0, cells: 0 };
    for (const chart of testCharts(Number(charts), kind, Number(seed))) {
      const page = onPage(chart);
      const start = performance.now();
      const { grid } = readByHand(page);
      sum.seconds += (performance.now() - start) / 1000;
      chart.truth.codes.forEach((code, i) => {
        sum[code ? 'beads' : 'empty']++;
        if (grid[i] === code) sum[code ? 'right' : 'bare']++;
      });
      sum.cells += grid.length;
    }
    const percent = (count: number, of: number) => `${((100 * count) / Math.max(1, of)).toFixed(1)} %`;
    const figures = [
      percent(sum.right, sum.beads).padStart(11),
      percent(sum.bare, sum.empty).padStart(13),
      (sum.seconds / Number(charts)).toFixed(2).padStart(11),
      ((sum.seconds / sum.cells) * 10_000).toFixed(2).padStart(20),
    ];
    console.log(kind.padEnd(32), figures.join(' '));
  }
}
