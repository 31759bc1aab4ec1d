import { luma601 } from '../image/luma.ts';

/** Rows and columns of the canvas that the boundary model reads; a larger lattice can't be judged. */
export const GR = 160;
export const GC = 160;
export const CHANNELS = 11;

/** Where the colour of a cell is sampled, in pitches from its centre. */
const OFFS = [-0.25, 0, 0.25];

// Every cell has the same stops along an axis: those of `OFFS`, then pairs whose difference shows an edge,
// a pixel to both sides of the cell's middle and of its two borders.
const CENTRE = 1;
const MIDDLE_EDGE = 3;
const FIRST_BORDER = 5;
const SECOND_BORDER = 7;
const STOPS = 9;

/** Per stop: the pixels to both sides of it, as offsets into the picture, and how much the second one counts. */
interface Stops {
  first: Int32Array;
  second: Int32Array;
  share: Float64Array;
}

function stopsAlong(pitch: number, origin: number, cells: number, size: number, step: number): Stops {
  const half = pitch / 2;
  const offsets = [...OFFS.map((part) => part * pitch), -1, 1, -half - 1, -half + 1, half - 1, half + 1];
  const first = new Int32Array(cells * STOPS);
  const second = new Int32Array(cells * STOPS);
  const share = new Float64Array(cells * STOPS);
  for (let i = 0; i < first.length; i++) {
    const centre = (Math.floor(i / STOPS) + 0.5) * pitch + origin;
    const place = Math.max(0, Math.min(size - 1.001, centre + offsets[i % STOPS]));
    const pixel = Math.floor(place);
    first[i] = pixel * step;
    second[i] = Math.min(pixel + 1, size - 1) * step;
    share[i] = place - pixel;
  }
  return { first, second, share };
}

/** A picture with the stops of a lattice. Whole colour planes would cost more than all samples together. */
interface Samples {
  rgb: Uint8Array;
  columns: Stops;
  rows: Stops;
}

function channelAt({ rgb, columns, rows }: Samples, x: number, y: number, channel: number): number {
  const left = columns.first[x] + channel;
  const right = columns.second[x] + channel;
  const top = rows.first[y];
  const bottom = rows.second[y];
  const fx = columns.share[x];
  const fy = rows.share[y];
  return (
    (rgb[top + left] * (1 - fx) + rgb[top + right] * fx) * (1 - fy) +
    (rgb[bottom + left] * (1 - fx) + rgb[bottom + right] * fx) * fy
  );
}

const lumaAt = (samples: Samples, x: number, y: number): number =>
  luma601(channelAt(samples, x, y, 0), channelAt(samples, x, y, 1), channelAt(samples, x, y, 2));

/** The larger change of brightness, across and down, between a stop of the cell at (x, y) and the next one. */
const edgeAt = (samples: Samples, x: number, y: number, stop: number): number =>
  Math.max(
    Math.abs(lumaAt(samples, x + stop, y + CENTRE) - lumaAt(samples, x + stop + 1, y + CENTRE)),
    Math.abs(lumaAt(samples, x + CENTRE, y + stop) - lumaAt(samples, x + CENTRE, y + stop + 1)),
  );

/** Writes what the picture shows of the cell whose stops begin at `x` and `y`. */
function describeCell(samples: Samples, x: number, y: number, cell: Float64Array): void {
  let red = 0;
  let green = 0;
  let blue = 0;
  let squares = 0;
  for (let yStop = y; yStop < y + OFFS.length; yStop++) {
    for (let xStop = x; xStop < x + OFFS.length; xStop++) {
      const r = channelAt(samples, xStop, yStop, 0);
      const g = channelAt(samples, xStop, yStop, 1);
      const b = channelAt(samples, xStop, yStop, 2);
      red += r / 9;
      green += g / 9;
      blue += b / 9;
      squares += luma601(r, g, b) ** 2 / 9;
    }
  }
  const luma = luma601(red, green, blue);
  const border = Math.max(edgeAt(samples, x, y, FIRST_BORDER), edgeAt(samples, x, y, SECOND_BORDER));
  cell[0] = red / 255;
  cell[1] = green / 255;
  cell[2] = blue / 255;
  cell[3] = luma / 255;
  cell[4] = Math.min(1, (2 * Math.sqrt(Math.max(0, squares - luma * luma))) / 255);
  cell[5] = Math.min(1, (2 * edgeAt(samples, x, y, MIDDLE_EDGE)) / 255);
  cell[6] = Math.min(1, (2 * border) / 255);
  cell[10] = (Math.max(red, green, blue) - Math.min(red, green, blue)) / 255;
}

/**
 * Describes every cell of a lattice by the channels that the boundary models were trained on, plane by plane.
 * Cells of the canvas beyond the lattice stay 0.
 */
export function buildFeatures(
  rgb: Uint8Array,
  w: number,
  h: number,
  pitchX: number,
  pitchY: number,
  ox: number,
  oy: number,
  gc2: number,
  gr2: number,
  gW = GC,
  gH = GR,
): Float32Array {
  const samples = {
    rgb,
    columns: stopsAlong(pitchX, ox, gc2, w, 3),
    rows: stopsAlong(pitchY, oy, gr2, h, w * 3),
  };
  const canvas = new Float32Array(CHANNELS * gW * gH);
  const cell = new Float64Array(CHANNELS);
  cell[7] = 1;
  for (let gy = 0; gy < gr2; gy++) {
    cell[9] = gy / Math.max(1, gr2 - 1);
    for (let gx = 0; gx < gc2; gx++) {
      cell[8] = gx / Math.max(1, gc2 - 1);
      describeCell(samples, gx * STOPS, gy * STOPS, cell);
      for (let i = 0; i < CHANNELS; i++) canvas[(i * gH + gy) * gW + gx] = cell[i];
    }
  }
  return canvas;
}
