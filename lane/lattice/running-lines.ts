import { luma709 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';
import { mean } from '../math/numeric.ts';
import {
  type Axis,
  type AxisCells,
  type Box,
  copyBox,
  inward,
  type Lattice,
  other,
  SIDES,
  type Span,
  strides,
} from './axis.ts';

/** Lines between cells are looked at away from those that cross them. */
const FROM = 0.2;
const TO = 0.8;
/** Where a cell's print stands, and what lies on both sides of it. */
const PRINT: Span = [0.3, 0.7];
const BEFORE_PRINT: Span = [0.1, 0.22];
const AFTER_PRINT: Span = [0.78, 0.9];
/** Numbers make a cell's middle darker or lighter by more, in levels of brightness. */
const FAINTEST_PRINT = 8;
/** Pixels from a line at which the paper beside it is seen. */
const BESIDE = 3;
/** The edge of a bead or of a digit counts no more than a clear line. */
const MOST = 12;
/** How far a line may lie off its place, in pitches. */
const SLACK = 0.1;
/** Lines fainter than this are none, and so are those that stand out less from all else that repeats from cell to cell. */
const FAINTEST = 0.5;
const CLEAR = 4;

/**
 * Lets a box out over empty cells, as far as the lines between them run on. Along a whole row even faint ones are seen:
 * laid over one another, its cells show nothing else, neither moiré nor noise. A ruler's cells hold numbers.
 */
export function growOverEmptyCells(image: PixelImage, lattice: Lattice, box: Box): Box {
  const grown = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    const next = () => grown[axis][end] - inward(side);
    while (isLinedAndEmpty(image, lattice, grown, axis, next())) grown[axis][end] = next();
  }
  return grown;
}

function isLinedAndEmpty(image: PixelImage, lattice: Lattice, box: Box, axis: Axis, line: number): boolean {
  if (line < 0 || line >= lattice[axis].count) return false;
  const light = lightAlong(image, lattice, axis, line);
  const [along, span] = [lattice[other(axis)], box[other(axis)]];
  return light !== null && hasLines(light, along, span) && isEmpty(light, along, span);
}

/** How bright a line of cells is from place to place; null when it reaches out of the picture. */
function lightAlong(
  { rgb, w, h }: PixelImage,
  lattice: Lattice,
  axis: Axis,
  line: number,
): Float32Array | null {
  const { origin, pitch } = lattice[axis];
  const { size, step, acrossSize, acrossStep } = strides(other(axis), w, h);
  const from = Math.round(origin + (line + FROM) * pitch);
  const to = Math.round(origin + (line + TO) * pitch);
  if (from < 0 || to >= acrossSize) return null;
  const light = new Float32Array(size);
  for (let across = from; across <= to; across++) {
    for (let i = 0; i < size; i++) light[i] += luma709(rgb, (across * acrossStep + i * step) * 3);
  }
  return light.map((sum) => sum / (to - from + 1));
}

/** Whether something stands out where cells meet, and nowhere else, when all of them are laid over one another. */
function hasLines(light: Float32Array, { origin, pitch }: AxisCells, [first, last]: Span): boolean {
  const half = Math.floor(pitch / 2);
  const sums = new Float32Array(2 * half + 1);
  let count = 0;
  for (let border = first; border <= last + 1; border++) {
    const start = Math.round(origin + border * pitch) - half;
    if (start < BESIDE || start + 2 * half + BESIDE >= light.length) continue;
    count++;
    for (let i = 0; i < sums.length; i++) {
      const at = start + i;
      const change = light[at] - (light[at - BESIDE] + light[at + BESIDE]) / 2;
      sums[i] += Math.max(-MOST, Math.min(MOST, change));
    }
  }
  const slack = Math.max(1, Math.round(SLACK * pitch));
  const isElsewhere = (i: number) => Math.abs(i - half) > slack + BESIDE + 1;
  const strongest = Math.max(...sums.subarray(half - slack, half + slack + 1).map(Math.abs)) / count;
  const elsewhere = sums.filter((_, i) => isElsewhere(i));
  const rest = Math.hypot(...elsewhere) / Math.sqrt(elsewhere.length) / count;
  return strongest >= FAINTEST && strongest >= CLEAR * rest;
}

/**
 * Whether the middle of nearly every cell is as bright as what surrounds it. A ruler may have a number in every fifth
 * cell only; moiré is in all of them alike.
 */
function isEmpty(light: Float32Array, { origin, pitch }: AxisCells, [first, last]: Span): boolean {
  const print: number[] = [];
  for (let cell = first; cell <= last; cell++) {
    const place = (share: number) => Math.max(0, Math.round(origin + (cell + share) * pitch));
    const brightness = ([from, to]: Span) => mean(light.subarray(place(from), place(to) + 1));
    const beside = (brightness(BEFORE_PRINT) + brightness(AFTER_PRINT)) / 2;
    print.push(Math.abs(brightness(PRINT) - beside));
  }
  print.sort((a, b) => a - b);
  const quantile = (share: number) => print[Math.floor(share * print.length)];
  return quantile(0.5) < FAINTEST_PRINT && quantile(0.95) < Math.max(FAINTEST_PRINT, 2.5 * quantile(0.75));
}
