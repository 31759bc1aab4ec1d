import type { Rgb } from '../colour/lab.ts';
import { type Axis, type AxisCells, other, type PerAxis, type Span } from '../geometry/axis.ts';
import { medianColour, pixelsIn } from '../image/box-pixels.ts';
import type { PixelImage } from '../image/types.ts';
import { mean } from '../math/numeric.ts';
import type { Suspect } from './half-pitch-signs.ts';

/** Squared colour distance from which a pixel differs from its cell's ground. */
const INK = 60 ** 2;

/** The pixels of one cell, ends excluded, and its most typical colour. */
interface Cell {
  pixels: PerAxis<Span>;
  ground: Rgb;
}

type PixelSpan = (grid: AxisCells, cell: number) => Span;

/** Every second cell of a lattice in both directions, without its margins and without cells too small to judge. */
function* sampleCells({ image, axis, grid }: Suspect, tested: AxisCells, spanOf: PixelSpan): Generator<Cell> {
  const beside = grid[other(axis)];
  const isUsable = ([start, end]: Span, size: number) => start >= 0 && end <= size && end - start >= 6;
  for (const i of everySecond(tested.count, 0.05)) {
    for (const j of everySecond(beside.count, 0.1)) {
      const along = spanOf(tested, i);
      const across = spanOf(beside, j);
      const pixels = axis === 'X' ? { X: along, Y: across } : { X: across, Y: along };
      if (isUsable(pixels.X, image.w) && isUsable(pixels.Y, image.h))
        yield { pixels, ground: groundOf(image, pixels) };
    }
  }
}

function everySecond(count: number, margin: number): number[] {
  const first = Math.max(0, Math.round(margin * count));
  const last = Math.min(count - 1, Math.round((1 - margin) * count));
  return Array.from({ length: Math.max(0, Math.floor((last - first) / 2) + 1) }, (_, i) => first + 2 * i);
}

/** Every second pixel tells a cell's colour as well as all of them. */
const groundOf = (image: PixelImage, { X, Y }: PerAxis<Span>): Rgb =>
  medianColour(image, pixelsIn(image, { x0: X[0], x1: X[1] - 1, y0: Y[0], y1: Y[1] - 1 }, 2));

const isInk = (rgb: Uint8Array, i: number, [red, green, blue]: Rgb): boolean =>
  (rgb[i] - red) ** 2 + (rgb[i + 1] - green) ** 2 + (rgb[i + 2] - blue) ** 2 > INK;

/** The share of printed cells whose ink reaches their border: few, unless the cells are cut in the wrong places. */
export function edgeTouch(suspect: Suspect, tested: AxisCells): number {
  const { image, axis } = suspect;
  const inset = Math.max(2, Math.round(0.1 * tested.pitch));
  const band = Math.max(2, Math.round(0.14 * tested.pitch));
  const spanOf: PixelSpan = ({ origin, pitch }, i) => [
    Math.round(origin + i * pitch) + inset,
    Math.round(origin + (i + 1) * pitch) - inset,
  ];
  let printed = 0;
  let touching = 0;
  for (const cell of sampleCells(suspect, tested, spanOf)) {
    const { ink, touches } = inkUntilTouch(image, cell, axis, band);
    if (ink < 4) continue;
    printed++;
    if (touches) touching++;
  }
  return printed < 20 ? 0 : touching / printed;
}

/** Counts a cell's ink row by row, up to the row in which some lies as far in as `band` from a border. */
function inkUntilTouch({ rgb, w }: PixelImage, { pixels, ground }: Cell, axis: Axis, band: number) {
  const { X, Y } = pixels;
  let ink = 0;
  let touches = false;
  for (let y = Y[0]; y < Y[1] && !touches; y++) {
    for (let x = X[0]; x < X[1]; x++) {
      if (!isInk(rgb, (y * w + x) * 3, ground)) continue;
      ink++;
      const place = axis === 'X' ? x : y;
      const depth = Math.min(place - pixels[axis][0], pixels[axis][1] - place);
      if (depth === band || depth === band + 1) touches = true;
    }
  }
  return { ink, touches };
}

export interface CodeRuns {
  /** In how many separate pieces the ink of a cell comes, on average. */
  runs: number;
  /** How much of a cell's length they span. */
  extent: number;
}

/** How the printed codes lie in a lattice's cells: one in the middle of each, if the pitch is right. */
export function blobRuns(suspect: Suspect, tested: AxisCells): CodeRuns {
  const spanOf: PixelSpan = ({ origin, pitch }, i) => [
    Math.round(origin + (i + 0.1) * pitch),
    Math.round(origin + (i + 0.9) * pitch),
  ];
  const gap = Math.max(2, Math.round(0.1 * tested.pitch));
  const cells: CodeRuns[] = [];
  for (const cell of sampleCells(suspect, tested, spanOf)) {
    const marks = inkMarks(suspect.image, cell, suspect.axis);
    if (marks) cells.push(runsOf(marks, gap));
  }
  if (cells.length < 10) return { runs: 99, extent: 1 };
  return { runs: mean(cells.map(({ runs }) => runs)), extent: mean(cells.map(({ extent }) => extent)) };
}

/** Where along the axis a cell has any ink; null for a cell that is as good as empty. */
function inkMarks({ rgb, w }: PixelImage, { pixels, ground }: Cell, axis: Axis): Uint8Array | null {
  const { X, Y } = pixels;
  const start = pixels[axis][0];
  const marks = new Uint8Array(pixels[axis][1] - start);
  let ink = 0;
  for (let y = Y[0]; y < Y[1]; y++) {
    for (let x = X[0]; x < X[1]; x++) {
      if (!isInk(rgb, (y * w + x) * 3, ground)) continue;
      marks[(axis === 'X' ? x : y) - start] = 1;
      ink++;
    }
  }
  return ink < 4 ? null : marks;
}

function runsOf(marks: Uint8Array, gap: number): CodeRuns {
  const first = marks.indexOf(1);
  let last = first;
  let runs = 1;
  for (let i = first; i < marks.length; i++) {
    if (!marks[i]) continue;
    if (i - last - 1 > gap) runs++;
    last = i;
  }
  return { runs, extent: (last - first + 1) / marks.length };
}
