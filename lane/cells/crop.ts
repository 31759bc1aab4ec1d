import type { Rgb } from '../colour/lab.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { CellPatch, PixelImage } from '../image/types.ts';
import { rint } from '../math/numeric.ts';
import { CELL, cellMedian, inkShare } from './patch.ts';

/** In smaller cells, in pixels, a code and the lines around it leave less than half to the bead's colour. */
export const SMALL_CELL = 18;
const BLANK_BELOW = 0.18;
/** Pixels along each side of the largest patches that models look at. */
const LARGEST = 64;

interface Cut {
  /** Pixels along each side of the patch. */
  size?: number;
  inset?: number | undefined;
  /** Moves the cut by whole pixels, right and down. */
  shift?: readonly [number, number];
}

/** Pixels taken off each side of a cell, so that grid lines stay outside. More would cut the codes of small cells. */
const insetOf = ({ pitchX, pitchY }: GridGeometry): number => (Math.min(pitchX, pitchY) < SMALL_CELL ? 1 : 2);

/** Every cell of the lattice as a patch, row by row. */
export const cropCells = (image: PixelImage, loc: GridGeometry, cut?: Cut): CellPatch[] =>
  Array.from({ length: loc.cols * loc.rows }, (_, i) => cropCell(image, loc, i, cut));

export const cropCell = (image: PixelImage, loc: GridGeometry, index: number, cut?: Cut): CellPatch =>
  cropPlace(image, loc, index % loc.cols, Math.floor(index / loc.cols), cut);

/** The part of a cell that its code is read from. */
export const cropCode = (image: PixelImage, loc: GridGeometry, index: number, cut?: Cut): CellPatch =>
  cropCodeIn(image, loc, index % loc.cols, Math.floor(index / loc.cols), cut);

/** Like `cropCode`; the place may lie just outside the lattice. */
export function cropCodeIn(
  image: PixelImage,
  loc: GridGeometry,
  column: number,
  row: number,
  cut: Cut = {},
): CellPatch {
  const { pitchX, pitchY, codeMargin = 0, codeDrift = [0, 0], codeShift = [0, 0] } = loc;
  const margin = Math.round(codeMargin * Math.min(pitchX, pitchY));
  const { shift = [0, 0] } = cut;
  const right = rint((column * codeDrift[0] + codeShift[0]) * pitchX);
  const down = rint((row * codeDrift[1] + codeShift[1]) * pitchY);
  return cropPlace(image, loc, column, row, {
    ...cut,
    inset: Math.max(insetOf(loc), margin),
    shift: [shift[0] + right, shift[1] + down],
  });
}

/** Of a spreadsheet's wider cells only a part is seen, by their height: squeezed into a square nobody could read its code. */
const WIDEST = 1.5;

/** How much wider than high it is what a lattice's square cell patches show. */
export const squeezeOf = ({ pitchX, pitchY }: GridGeometry): number => Math.min(WIDEST, pitchX / pitchY);

/** Like `cropCell`; the place may lie just outside the lattice. */
export function cropPlace(
  image: PixelImage,
  loc: GridGeometry,
  column: number,
  row: number,
  { size = CELL, inset = insetOf(loc), shift: [right, down] = [0, 0] }: Cut = {},
): CellPatch {
  // Each grid line is computed from its number and rounded once, so that neighbours share it.
  const x0 = Math.max(0, rint(loc.originX + column * loc.pitchX) + inset + right);
  const x1 = Math.min(image.w, rint(loc.originX + (column + 1) * loc.pitchX) - inset + right);
  const y0 = Math.max(0, rint(loc.originY + row * loc.pitchY) + inset + down);
  const y1 = Math.min(image.h, rint(loc.originY + (row + 1) * loc.pitchY) - inset + down);
  const widest = Math.round(WIDEST * loc.pitchY) - 2 * inset;
  const [left, end] = x1 - x0 > widest ? aroundPrint(image, { x0, x1, y0, y1 }, widest) : [x0, x1];
  return cropBox(image, { x0: left, x1: end, y0, y1 }, size);
}

/** Columns x0 … x1 − 1 and rows y0 … y1 − 1, which must lie inside an image. */
type Cutout = Record<'x0' | 'x1' | 'y0' | 'y1', number>;

/** Print changes a column of pixels by more, in levels of green. */
const INK = 40;

/**
 * The part of a wide cell that has its print in the middle: spreadsheets set it at one end, too. All of it where the print
 * is wider than one code: then several cells were taken for one, which mustn't look legible.
 */
function aroundPrint(
  { rgb, w }: Pick<PixelImage, 'rgb' | 'w'>,
  { x0, x1, y0, y1 }: Cutout,
  width: number,
): [from: number, to: number] {
  let [first, last] = [x1, x0];
  for (let x = x0; x < x1; x++) {
    let [darkest, brightest] = [255, 0];
    for (let y = y0; y < y1; y++) {
      const green = rgb[3 * (y * w + x) + 1];
      darkest = Math.min(darkest, green);
      brightest = Math.max(brightest, green);
    }
    if (brightest - darkest < INK) continue;
    first = Math.min(first, x);
    last = x;
  }
  if (last - first >= width) return [x0, x1];
  const middle = first < last ? (first + last + 1) / 2 : (x0 + x1) / 2;
  const from = Math.max(x0, Math.min(x1 - width, Math.round(middle - width / 2)));
  return [from, from + width];
}

/** A part of an image in another size; black when it is empty. */
export function cropBox(
  { rgb, w }: Pick<PixelImage, 'rgb' | 'w'>,
  { x0, x1, y0, y1 }: Cutout,
  size: number,
): CellPatch {
  const patch = new Uint8Array(size * size * 3);
  if (x1 <= x0 || y1 <= y0) return patch;
  const columns = samplePoints(x1 - x0, size);
  const rows = samplePoints(y1 - y0, size);
  const rowAt = (row: number) => ((y0 + row) * w + x0) * 3;
  let [above, below] = STRETCHED;
  let aboveAt = -1;
  let belowAt = -1;
  for (let y = 0; y < size; y++) {
    const first = rows.first[y];
    // Small cells are enlarged: most of their new rows lie between the same two as the one before.
    if (first !== aboveAt) {
      [above, below] = [below, above];
      if (first !== belowAt) stretchRow(rgb, rowAt(first), columns, above);
      [aboveAt, belowAt] = [first, rows.second[y]];
      stretchRow(rgb, rowAt(belowAt), columns, below);
    }
    blendRows(above, below, rows.share[y], patch, 3 * size * y, 3 * size);
  }
  return patch;
}

/** Two rows of a box in the width of its patch; making room for them anew would take as long as filling it. */
const STRETCHED = [new Float64Array(3 * LARGEST), new Float64Array(3 * LARGEST)] as const;

function stretchRow(rgb: Uint8Array, start: number, columns: SamplePoints, row: Float64Array): void {
  const { first, second, share } = columns;
  for (let x = 0, to = 0; x < share.length; x++, to += 3) {
    const left = start + 3 * first[x];
    const right = start + 3 * second[x];
    const far = share[x];
    const near = 1 - far;
    row[to] = rgb[left] * near + rgb[right] * far;
    row[to + 1] = rgb[left + 1] * near + rgb[right + 1] * far;
    row[to + 2] = rgb[left + 2] * near + rgb[right + 2] * far;
  }
}

function blendRows(
  above: Float64Array,
  below: Float64Array,
  share: number,
  patch: Uint8Array,
  to: number,
  length: number,
): void {
  const rest = 1 - share;
  for (let i = 0; i < length; i++) patch[to + i] = above[i] * rest + below[i] * share + 0.5;
}

/** For each of some points spread evenly over a row of pixels the two it lies between, and the second one's share. */
interface SamplePoints {
  first: Int32Array;
  second: Int32Array;
  share: Float64Array;
}

/** By how many points there are, and pixels: a chart's cells have one size, or two. */
const knownPoints: Record<number, SamplePoints[]> = {};

function samplePoints(length: number, size: number): SamplePoints {
  knownPoints[size] ??= [];
  knownPoints[size][length] ??= spreadPoints(length, size);
  return knownPoints[size][length];
}

function spreadPoints(length: number, size: number): SamplePoints {
  const first = new Int32Array(size);
  const second = new Int32Array(size);
  const share = new Float64Array(size);
  for (let i = 0; i < size; i++) {
    const at = Math.max(0, Math.min(length - 1.001, ((i + 0.5) * length) / size - 0.5));
    first[i] = Math.floor(at);
    second[i] = Math.min(length - 1, first[i] + 1);
    share[i] = at - first[i];
  }
  return { first, second, share };
}

/** Whether nothing is printed in a cell. */
export const isBlank = (cell: CellPatch, median = cellMedian(cell)): boolean =>
  inkShare(cell, median) < BLANK_BELOW;

/** Pale print on a pale bead differs from it by little more. */
const PLAIN_WITHIN = 24;

/** Whether a cell is of one colour all over, so that the model needn't look at it. */
export function isPlain(cell: CellPatch, [red, green, blue]: Rgb): boolean {
  for (let i = 0; i < cell.length; i += 3) {
    const stray = Math.abs(cell[i] - red) + Math.abs(cell[i + 1] - green) + Math.abs(cell[i + 2] - blue);
    if (stray > PLAIN_WITHIN) return false;
  }
  return true;
}
