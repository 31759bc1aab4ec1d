import type { Rgb } from '../../../lane/colour/lab.ts';
import type { GridGeometry } from '../../../lane/geometry/lattice.ts';
import { findPrint, luma, type Pixels, type Print } from './print.ts';

/** From the centre each way, away from the lines. */
const SAMPLED = 0.35;
const EMPTY = { brightness: 240, edges: 0.03, edge: 20 };

/** The cell's main colour, without print and lines; null where nothing is on white paper. */
export function colourOfCell(picture: Pixels, lattice: GridGeometry, x: number, y: number): Rgb | null {
  const sample = sampleAround(picture, centreOf(lattice, x, y), SAMPLED * lattice.pitchX);
  return !sample || isBlank(sample) ? null : mainColour(sample);
}

const centreOf = ({ originX, originY, pitchX, pitchY }: GridGeometry, x: number, y: number) => ({
  x: originX + (x + 0.5) * pitchX,
  y: originY + (y + 0.5) * pitchY,
});

/** Where a cell's code is printed, in cells. */
const TEXT = { width: 0.7, height: 0.45 };

/** Share of print in the middle of a cell. */
export function inkOfCell(picture: Pixels, lattice: GridGeometry, x: number, y: number): number {
  const centre = centreOf(lattice, x, y);
  const width = Math.round(TEXT.width * lattice.pitchX);
  const height = Math.round(TEXT.height * lattice.pitchY);
  const left = Math.round(centre.x - width / 2);
  const top = Math.round(centre.y - height / 2);
  return findPrint(picture, { left, top, width, height })?.ink ?? 0;
}

/** Cells that are laid over each other, and the part of them that is looked at. */
const LAID = { most: 40, cell: 40, width: 34, height: 25 };
/** Beads may be drawn round: what lies further from a cell's centre, in cells, can be the paper between them. */
const ROUND = 0.45;
/** The brightness between the darkest and the lightest place of the outcome, so that faint print counts like strong. */
const STRETCHED = 80;
const LEAST_CONTRAST = 12;

/**
 * The print that cells of one colour have in common. Laid over each other, small and blurred codes become as clear as
 * large ones, and watermarks vanish. Found twice: in the whole cell, and only where a round bead covers it.
 */
export function commonPrints(picture: Pixels, lattice: GridGeometry, cells: readonly number[]): Print[] {
  const { cell, width, height, most } = LAID;
  const places = Array.from({ length: width * height }, (_, at) => ({
    right: ((at % width) + 0.5 - width / 2) / cell,
    down: (Math.floor(at / width) + 0.5 - height / 2) / cell,
  }));
  const laid = Math.min(most, cells.length);
  const centres = Array.from({ length: laid }, (_, k) => {
    const i = cells[Math.floor((k * cells.length) / laid)];
    return centreOf(lattice, i % lattice.cols, Math.floor(i / lattice.cols));
  });
  const lumas = Float32Array.from(places, ({ right, down }) => {
    let sum = 0;
    for (const { x, y } of centres) {
      sum += lumaBetween(picture, x + right * lattice.pitchX - 0.5, y + down * lattice.pitchY - 0.5);
    }
    return sum / laid;
  });
  const onBead = places.map(({ right, down }) => Math.hypot(right, down) <= ROUND);
  return [onBead.map(() => true), onBead].flatMap((isSeen) => {
    const seen = lumas.filter((_, at) => isSeen[at]);
    const darkest = Math.min(...seen);
    const range = Math.max(...seen) - darkest;
    if (range < LEAST_CONTRAST) return [];
    const data = new Uint8ClampedArray(4 * lumas.length);
    lumas.forEach((value, at) => {
      if (isSeen[at])
        data
          .fill(((value - darkest) / range) * STRETCHED, 4 * at, 4 * at + 3)
          .fill(255, 4 * at + 3, 4 * at + 4);
    });
    return findPrint({ data, width, height }, { left: 0, top: 0, width, height }) ?? [];
  });
}

/** The brightness at a place between pixels. */
function lumaBetween(picture: Pixels, x: number, y: number): number {
  const left = Math.min(picture.width - 2, Math.max(0, Math.floor(x)));
  const top = Math.min(picture.height - 2, Math.max(0, Math.floor(y)));
  const [right, down] = [x - left, y - top];
  const at = 4 * (top * picture.width + left);
  const below = at + 4 * picture.width;
  const upper = luma(picture, at) * (1 - right) + luma(picture, at + 4) * right;
  const lower = luma(picture, below) * (1 - right) + luma(picture, below + 4) * right;
  return upper * (1 - down) + lower * down;
}

export const brightness = ([red, green, blue]: Rgb): number =>
  Math.round(0.299 * red + 0.587 * green + 0.114 * blue);

interface Sample {
  /** Where the pixels begin in the picture's data. */
  pixels: Int32Array;
  picture: Pixels;
}

function sampleAround(picture: Pixels, centre: { x: number; y: number }, reach: number): Sample | null {
  const { data, width, height } = picture;
  const [left, right] = [
    Math.max(0, Math.floor(centre.x - reach)),
    Math.min(width - 1, Math.ceil(centre.x + reach)),
  ];
  const [top, bottom] = [
    Math.max(0, Math.floor(centre.y - reach)),
    Math.min(height - 1, Math.ceil(centre.y + reach)),
  ];
  const pixels = new Int32Array(Math.max(0, right + 1 - left) * Math.max(0, bottom + 1 - top));
  let count = 0;
  for (let y = top; y <= bottom; y++) {
    for (let x = left; x <= right; x++) {
      const at = 4 * (y * width + x);
      if (data[at + 3] > 128) pixels[count++] = at;
    }
  }
  return count < 4 ? null : { pixels: pixels.subarray(0, count), picture };
}

/** White with nothing in it. */
function isBlank({ pixels, picture }: Sample): boolean {
  let [sum, edges, before] = [0, 0, Number.NaN];
  for (const at of pixels) {
    const value = luma(picture, at);
    sum += value;
    if (Math.abs(value - before) > EMPTY.edge) edges++;
    before = value;
  }
  return sum / pixels.length > EMPTY.brightness && edges / pixels.length < EMPTY.edges;
}

const LINEAR = Float32Array.from({ length: 256 }, (_, value) => {
  const c = value / 255;
  return c > 0.04045 ? ((c + 0.055) / 1.055) ** 2.4 : c / 12.92;
});

const toXyz = (r: number, g: number, b: number): Rgb => [
  41.24 * r + 35.76 * g + 18.05 * b,
  21.26 * r + 71.52 * g + 7.22 * b,
  1.93 * r + 11.92 * g + 95.05 * b,
];

function toRgb([x, y, z]: Rgb): Rgb {
  const channel = (linear: number) =>
    255 * (linear > 0.0031308 ? 1.055 * linear ** (1 / 2.4) - 0.055 : 12.92 * Math.max(0, linear));
  return [
    channel(0.032406 * x - 0.015372 * y - 0.004986 * z),
    channel(-0.009689 * x + 0.018758 * y + 0.000415 * z),
    channel(0.000557 * x - 0.00204 * y + 0.01057 * z),
  ];
}

const MOST_PASSES = 10;

/** The colour of the largest of three groups of pixels: print and lines gather in the others. */
function mainColour({ pixels, picture: { data } }: Sample): Rgb {
  const count = pixels.length;
  const points = new Float32Array(3 * count);
  pixels.forEach((at, i) => {
    points.set(toXyz(LINEAR[data[at]], LINEAR[data[at + 1]], LINEAR[data[at + 2]]), 3 * i);
  });
  const centres = [0.2, 0.5, 0.8].map((share) => {
    const at = 3 * Math.floor(share * count);
    return [points[at], points[at + 1], points[at + 2]];
  });
  const groups = new Uint8Array(count).fill(3);
  let sizes = [0, 0, 0];
  for (let pass = 0; pass < MOST_PASSES; pass++) {
    let changed = false;
    const sums = [0, 0, 0, 0, 0, 0, 0, 0, 0];
    sizes = [0, 0, 0];
    for (let i = 0; i < count; i++) {
      const [x, y, z] = [points[3 * i], points[3 * i + 1], points[3 * i + 2]];
      let [group, distance] = [0, Number.POSITIVE_INFINITY];
      for (let k = 0; k < 3; k++) {
        const d = (x - centres[k][0]) ** 2 + (y - centres[k][1]) ** 2 + (z - centres[k][2]) ** 2;
        if (d < distance) [group, distance] = [k, d];
      }
      if (groups[i] !== group) changed = true;
      groups[i] = group;
      sizes[group]++;
      sums[3 * group] += x;
      sums[3 * group + 1] += y;
      sums[3 * group + 2] += z;
    }
    if (!changed) break;
    centres.forEach((centre, k) => {
      if (sizes[k]) for (let axis = 0; axis < 3; axis++) centre[axis] = sums[3 * k + axis] / sizes[k];
    });
  }
  const [x, y, z] = centres[sizes.indexOf(Math.max(...sizes))];
  return toRgb([x, y, z]);
}
