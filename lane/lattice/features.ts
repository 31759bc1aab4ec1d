import type { AxisCells, Lattice, PerAxis } from '../geometry/axis.ts';
import { luma601 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';
import { measureBorders } from './borders.ts';

/** Rows and columns of the canvas that the boundary model reads; a larger lattice can't be judged. */
export const GR = 160;
export const GC = 160;
const CANVAS = { columns: GC, rows: GR };
export const CHANNELS = 11;
/** The channel that tells how clear a cell's borders are. */
const BORDERS = 6;
/** The channels that tell a cell's place on the lattice, from 0 to 1. */
const COLUMN = 8;
const ROW = 9;

/** Where the colour of a cell is sampled, in pitches from its centre. */
const OFFS = [-0.25, 0, 0.25];

// Every cell has the same stops along an axis: those of `OFFS`, then pairs whose difference shows an edge,
// a pixel to both sides of the cell's middle and of its two borders.
const CENTRE = 1;
const PAIRS = OFFS.length;
const STOPS = 9;

/** Per stop: where the pixel before it begins in the picture's bytes, and how much the next one counts. */
interface Stops {
  first: Int32Array;
  share: Float64Array;
}

function stopsAlong({ pitch, origin, count }: AxisCells, size: number, step: number): Stops {
  const half = pitch / 2;
  const offsets = [...OFFS.map((part) => part * pitch), -1, 1, -half - 1, -half + 1, half - 1, half + 1];
  const first = new Int32Array(count * STOPS);
  const share = new Float64Array(count * STOPS);
  for (let i = 0; i < first.length; i++) {
    const centre = (Math.floor(i / STOPS) + 0.5) * pitch + origin;
    const place = Math.max(0, Math.min(size - 1.001, centre + offsets[i % STOPS]));
    const pixel = Math.floor(place);
    first[i] = pixel * step;
    share[i] = place - pixel;
  }
  return { first, share };
}

/** A picture with the stops of a lattice. Whole colour planes would cost more than all samples together. */
interface Samples {
  rgb: Uint8Array;
  /** Bytes from one row to the next. */
  stride: number;
  columns: Stops;
  rows: Stops;
}

/** A colour channel between four neighbouring pixels. */
const mix = (rgb: Uint8Array, i: number, stride: number, right: number, low: number): number =>
  (rgb[i] * (1 - right) + rgb[i + 3] * right) * (1 - low) +
  (rgb[i + stride] * (1 - right) + rgb[i + stride + 3] * right) * low;

/** The sums of red, green, blue and squared brightness over the stops around a cell's centre. */
function sumColours({ rgb, stride, columns, rows }: Samples, x: number, y: number, sums: Float64Array): void {
  sums.fill(0);
  for (let yStop = y; yStop < y + PAIRS; yStop++) {
    for (let xStop = x; xStop < x + PAIRS; xStop++) {
      const top = rows.first[yStop] + columns.first[xStop];
      const right = columns.share[xStop];
      const low = rows.share[yStop];
      const red = mix(rgb, top, stride, right, low);
      const green = mix(rgb, top + 1, stride, right, low);
      const blue = mix(rgb, top + 2, stride, right, low);
      const luma = luma601(red, green, blue);
      sums[0] += red;
      sums[1] += green;
      sums[2] += blue;
      sums[3] += luma * luma;
    }
  }
}

const pixelLuma = (rgb: Uint8Array, i: number): number => luma601(rgb[i], rgb[i + 1], rgb[i + 2]);

/** The brightness at each paired stop, across the cell's middle and down it by turns. */
function readPairs({ rgb, stride, columns, rows }: Samples, x: number, y: number, lights: Float64Array) {
  for (let i = 0; i < lights.length; i++) {
    const stop = PAIRS + (i >> 1);
    const column = x + (i & 1 ? CENTRE : stop);
    const row = y + (i & 1 ? stop : CENTRE);
    const top = rows.first[row] + columns.first[column];
    const bottom = top + stride;
    const right = columns.share[column];
    const low = rows.share[row];
    lights[i] =
      (pixelLuma(rgb, top) * (1 - right) + pixelLuma(rgb, top + 3) * right) * (1 - low) +
      (pixelLuma(rgb, bottom) * (1 - right) + pixelLuma(rgb, bottom + 3) * right) * low;
  }
}

/** The larger change of brightness between the two stops of a pair, across or down. */
const edgeOf = (lights: Float64Array, pair: number): number =>
  Math.max(
    Math.abs(lights[4 * pair] - lights[4 * pair + 2]),
    Math.abs(lights[4 * pair + 1] - lights[4 * pair + 3]),
  );

/**
 * Describes every cell of a lattice by the channels that the boundary models were trained on, plane by plane.
 * Cells of the canvas beyond the lattice stay 0.
 */
export function buildFeatures(
  { rgb, w, h }: PixelImage,
  { X, Y }: Lattice,
  canvasSize = CANVAS,
): Float32Array {
  const samples = {
    rgb,
    stride: w * 3,
    columns: stopsAlong(X, w, 3),
    rows: stopsAlong(Y, h, w * 3),
  };
  const canvas = new Float32Array(CHANNELS * canvasSize.columns * canvasSize.rows);
  const sums = new Float64Array(4);
  const lights = new Float64Array(12);
  const cell = new Float64Array(CHANNELS);
  for (let gy = 0; gy < Y.count; gy++) {
    for (let gx = 0; gx < X.count; gx++) {
      sumColours(samples, gx * STOPS, gy * STOPS, sums);
      readPairs(samples, gx * STOPS, gy * STOPS, lights);
      const red = sums[0] / 9;
      const green = sums[1] / 9;
      const blue = sums[2] / 9;
      const luma = luma601(red, green, blue);
      cell[0] = red / 255;
      cell[1] = green / 255;
      cell[2] = blue / 255;
      cell[3] = luma / 255;
      cell[4] = Math.min(1, (2 * Math.sqrt(Math.max(0, sums[3] / 9 - luma * luma))) / 255);
      cell[5] = Math.min(1, (2 * edgeOf(lights, 0)) / 255);
      cell[BORDERS] = Math.min(1, (2 * Math.max(edgeOf(lights, 1), edgeOf(lights, 2))) / 255);
      cell[7] = 1;
      cell[COLUMN] = gx / Math.max(1, X.count - 1);
      cell[ROW] = gy / Math.max(1, Y.count - 1);
      cell[10] = (Math.max(red, green, blue) - Math.min(red, green, blue)) / 255;
      for (let i = 0; i < CHANNELS; i++) {
        canvas[(i * canvasSize.rows + gy) * canvasSize.columns + gx] = cell[i];
      }
    }
  }
  return canvas;
}

/**
 * The same for a photograph. There noise and moiré make any point of a border look printed or not, so that borders are
 * judged by their whole length.
 */
export function buildPhotoFeatures(image: PixelImage, lattice: Lattice, canvasSize = CANVAS): Float32Array {
  const canvas = buildFeatures(image, lattice, canvasSize);
  const left = measureBorders(image, lattice, 'X');
  const upper = measureBorders(image, lattice, 'Y');
  for (let y = 0; y < lattice.Y.count; y++) {
    for (let x = 0; x < lattice.X.count; x++) {
      const clearest = Math.max(left.at(x, y), left.at(x + 1, y), upper.at(y, x), upper.at(y + 1, x));
      canvas[(BORDERS * canvasSize.rows + y) * canvasSize.columns + x] = Math.min(1, clearest / 255);
    }
  }
  return canvas;
}

/** Cells described on a canvas of the given size, as if their picture had been mirrored along some of its axes. */
export function mirrorFeatures(
  cells: Float32Array,
  columns: number,
  rows: number,
  isMirrored: PerAxis<boolean>,
): Float32Array {
  const mirrored = new Float32Array(cells.length);
  for (let i = 0, to = 0; i < CHANNELS; i++) {
    for (let y = 0; y < rows; y++) {
      const row = i * rows + (isMirrored.Y && i !== ROW ? rows - 1 - y : y);
      for (let x = 0; x < columns; x++, to++) {
        mirrored[to] = cells[row * columns + (isMirrored.X && i !== COLUMN ? columns - 1 - x : x)];
      }
    }
  }
  return mirrored;
}

/** The cells of a `GC` × `GR` canvas from the given one on, on a canvas just as large, as if described there. */
export function cropFeatures(
  canvas: Float32Array,
  left: number,
  top: number,
  columns: number,
  rows: number,
): Float32Array {
  const crop = new Float32Array(CHANNELS * columns * rows);
  for (let i = 0, to = 0; i < CHANNELS; i++) {
    for (let y = 0; y < rows; y++, to += columns) {
      const from = (i * GR + top + y) * GC + left;
      crop.set(canvas.subarray(from, from + columns), to);
      if (i === COLUMN) for (let x = 0; x < columns; x++) crop[to + x] = x / Math.max(1, columns - 1);
      if (i === ROW) crop.fill(y / Math.max(1, rows - 1), to, to + columns);
    }
  }
  return crop;
}
