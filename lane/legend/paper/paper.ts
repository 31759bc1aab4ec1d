import type { Rgb } from '../../colour/lab.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { onceAPage } from './once-a-page.ts';

/** Paper this bright needs nothing done. */
const WHITE = 750;
/** Darker ground is no paper, but an app's or a table. */
const DARKEST = 300;
/** How far paper may lie from what is taken for its colour, all channels added up. */
const REACH = 75;
const STEP = 6;

/** One channel of the paper at a place: `[level, per pixel to the right, per pixel down]`. */
type Slope = readonly [number, number, number];
/** The paper's colour, which light from one side makes change over the page. */
export type Paper = readonly [Slope, Slope, Slope];

const WHITE_PAPER: Paper = [
  [255, 0, 0],
  [255, 0, 0],
  [255, 0, 0],
];

/** The paper around a grid; null where it is white all over, as in most screenshots, or where there is none. */
export const measurePaper = onceAPage(paperAround);

function paperAround(image: PixelImage, grid: PixelBox): Paper | null {
  const ground = commonestAround(image, grid);
  if (!ground) return null;
  const [red, green, blue] = ground.colour;
  let paper: Paper = [
    [red, 0, 0],
    [green, 0, 0],
    [blue, 0, 0],
  ];
  if (ground.isDrawn || isEven(image, grid, ground.colour)) return red + green + blue >= WHITE ? null : paper;
  for (let pass = 0; pass < 4; pass++) paper = fitPaper(image, grid, paper) ?? paper;
  return paper;
}

/** What light leaves of white paper around the middle of a grid, as a share of each channel. */
export function lightAround(image: PixelImage, grid: PixelBox): Rgb {
  const [x, y] = [(grid.x0 + grid.x1) / 2, (grid.y0 + grid.y1) / 2];
  const share = ([level, across, down]: Slope) => (level + across * x + down * y) / 255;
  const [red, green, blue] = measurePaper(image, grid) ?? WHITE_PAPER;
  return [share(red), share(green), share(blue)];
}

/** Whether a page is as bright everywhere: no lamp shines on a screenshot. */
export const isFlat = (paper: Paper): boolean => paper.every(([, across, down]) => !across && !down);

/** Visits some pixels all over the picture, none of the grid. */
export function forGround(
  { w, h }: PixelImage,
  grid: PixelBox,
  visit: (x: number, y: number, at: number) => void,
) {
  for (let y = 0; y < h; y += STEP) {
    const beside = y >= grid.y0 && y <= grid.y1;
    for (let x = 0; x < w; x += STEP) {
      if (beside && x >= grid.x0 && x <= grid.x1) x += Math.ceil((grid.x1 + 1 - x) / STEP) * STEP;
      if (x < w) visit(x, y, (y * w + x) * 3);
    }
  }
}

/** No camera shows so much of a sheet in the very same colour, but an app may have several grounds. */
const DRAWN = 1 / 3;

interface Ground {
  colour: Rgb;
  /** A computer drew it. */
  isDrawn: boolean;
}

/** The colour that most of the ground near the grid has. */
function commonestAround(image: PixelImage, grid: PixelBox): Ground | null {
  const { rgb } = image;
  const nearby = 0.25 * Math.max(grid.x1 - grid.x0, grid.y1 - grid.y0);
  const counts = new Map<number, number>();
  forGround(image, grid, (x, y, at) => {
    const isNear =
      x > grid.x0 - nearby && x < grid.x1 + nearby && y > grid.y0 - nearby && y < grid.y1 + nearby;
    if (!isNear || rgb[at] + rgb[at + 1] + rgb[at + 2] < DARKEST) return;
    const colour = (rgb[at] << 16) | (rgb[at + 1] << 8) | rgb[at + 2];
    counts.set(colour, (counts.get(colour) ?? 0) + 1);
  });
  if (!counts.size) return null;
  let [all, most, drawn] = [0, 0, 0];
  const bins = new Map<number, [count: number, ...Rgb]>();
  for (const [colour, count] of counts) {
    all += count;
    if (count > most) [most, drawn] = [count, colour];
    const bin = bins.get(colour & SIXTEEN_LEVELS) ?? [0, 0, 0, 0];
    const [red, green, blue] = channelsOf(colour);
    bins.set(colour & SIXTEEN_LEVELS, [
      bin[0] + count,
      bin[1] + count * red,
      bin[2] + count * green,
      bin[3] + count * blue,
    ]);
  }
  if (most > DRAWN * all) return { colour: channelsOf(drawn), isDrawn: true };
  const [count, red, green, blue] = [...bins.values()].reduce((best, bin) => (bin[0] > best[0] ? bin : best));
  return { colour: [red / count, green / count, blue / count], isDrawn: false };
}

const SIXTEEN_LEVELS = 0xf0f0f0;

const channelsOf = (colour: number): Rgb => [colour >> 16, (colour >> 8) & 255, colour & 255];

/** Whether all paper has the same colour, as in a screenshot. */
function isEven(image: PixelImage, grid: PixelBox, [red, green, blue]: Rgb): boolean {
  const { rgb } = image;
  let paper = 0;
  let same = 0;
  forGround(image, grid, (_x, _y, at) => {
    const off = Math.abs(rgb[at] - red) + Math.abs(rgb[at + 1] - green) + Math.abs(rgb[at + 2] - blue);
    if (off <= REACH) paper++;
    if (off <= 12) same++;
  });
  return same >= 0.9 * paper;
}

/** Least squares over all ground that looks like the paper known so far; null where hardly any does. */
function fitPaper(image: PixelImage, grid: PixelBox, known: Paper) {
  const { rgb, w, h } = image;
  const [red, green, blue] = known;
  // Taking the slope apart by name would take longer than the sum.
  const off = (slope: Slope, x: number, y: number, value: number) =>
    Math.abs(value - slope[0] - slope[1] * x - slope[2] * y);
  // Sums of 1, x, y and their products, and of each channel with them; x and y count from the picture's middle.
  let [n, sx, sy, xx, xy, yy] = [0, 0, 0, 0, 0, 0];
  const levels = [0, 1, 2].map(() => new Float64Array(3));
  forGround(image, grid, (x, y, at) => {
    const apart = off(red, x, y, rgb[at]) + off(green, x, y, rgb[at + 1]) + off(blue, x, y, rgb[at + 2]);
    if (apart > REACH) return;
    const dx = x - w / 2;
    const dy = y - h / 2;
    n++;
    sx += dx;
    sy += dy;
    xx += dx * dx;
    xy += dx * dy;
    yy += dy * dy;
    for (let channel = 0; channel < 3; channel++) {
      const value = rgb[at + channel];
      const level = levels[channel];
      level[0] += value;
      level[1] += dx * value;
      level[2] += dy * value;
    }
  });
  if (n < 100) return null;
  const determinant = n * (xx * yy - xy * xy) - sx * (sx * yy - xy * sy) + sy * (sx * xy - xx * sy);
  if (Math.abs(determinant) < 1e-6 * n * xx * yy) return null;
  return levels.map(([l, lx, ly]): Slope => {
    const level =
      (l * (xx * yy - xy * xy) - sx * (lx * yy - xy * ly) + sy * (lx * xy - xx * ly)) / determinant;
    const across =
      (n * (lx * yy - ly * xy) - l * (sx * yy - xy * sy) + sy * (sx * ly - lx * sy)) / determinant;
    const down = (n * (xx * ly - xy * lx) - sx * (sx * ly - lx * sy) + l * (sx * xy - xx * sy)) / determinant;
    return [level - (across * w) / 2 - (down * h) / 2, across, down];
  }) as unknown as Paper;
}

/** How much neighbouring pixels of white paper differ where they differ much: next to nothing on screenshots. */
export function grainOf(page: PixelImage, grid: PixelBox): number {
  const { rgb, w } = page;
  const steps = new Uint32Array(3 * 256);
  let count = 0;
  forGround(page, grid, (x, _, at) => {
    if (x + 1 >= w) return;
    const here = rgb[at] + rgb[at + 1] + rgb[at + 2];
    const next = rgb[at + 3] + rgb[at + 4] + rgb[at + 5];
    if (Math.min(here, next) <= 660) return;
    steps[Math.abs(here - next)]++;
    count++;
  });
  let step = 0;
  for (let seen = steps[0]; count && seen <= Math.floor(0.9 * count); seen += steps[step]) step++;
  return step;
}
