import type { Rgb } from '../../colour/lab.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';

/** A cell's own colour, without what is printed on it. */
export interface CellBody {
  colour: Rgb;
  /** The share of dark pixels. */
  ink: number;
}

const DARK = 170;
const ROUNDS = 5;
const EMPTY: CellBody = { colour: [255, 255, 255], ink: 0 };

/** The colour of every cell, row by row: its middle's pixels fall into two groups, and print is the smaller one. */
export function bodyColours(image: PixelImage, lattice: GridGeometry): CellBody[] {
  const { originX, originY, pitchX, pitchY, cols, rows } = lattice;
  const bodies: CellBody[] = [];
  for (let row = 0; row < rows; row++) {
    const [y0, y1] = middleHalf(originY + row * pitchY, pitchY, image.h);
    for (let column = 0; column < cols; column++) {
      const [x0, x1] = middleHalf(originX + column * pitchX, pitchX, image.w);
      bodies.push(x1 > x0 && y1 > y0 ? bodyOf(image, x0, x1, y0, y1) : EMPTY);
    }
  }
  return bodies;
}

const middleHalf = (start: number, pitch: number, size: number): [first: number, last: number] => [
  Math.max(0, Math.round(start + 0.25 * pitch)),
  Math.min(size - 1, Math.round(start + 0.75 * pitch)),
];

function bodyOf({ rgb, w }: PixelImage, x0: number, x1: number, y0: number, y1: number): CellBody {
  const pixels: number[] = [];
  let dark = 0;
  let [least, most] = [256, -1];
  let [darkest, lightest] = [0, 0];
  for (let y = y0; y <= y1; y++) {
    for (let i = (y * w + x0) * 3; i <= (y * w + x1) * 3; i += 3) {
      pixels.push(i);
      const value = Math.max(rgb[i], rgb[i + 1], rgb[i + 2]);
      if (value < DARK) dark++;
      if (value < least) [least, darkest] = [value, i];
      if (value > most) [most, lightest] = [value, i];
    }
  }
  const at = (i: number): Rgb => [rgb[i], rgb[i + 1], rgb[i + 2]];
  return { colour: largerGroup(rgb, pixels, at(darkest), at(lightest)), ink: dark / pixels.length };
}

/** The mean of the larger of two groups, which start around the given colours. */
function largerGroup(rgb: Uint8Array, pixels: readonly number[], dark: Rgb, light: Rgb): Rgb {
  let centres = [dark, light];
  let larger = light;
  for (let round = 0; round < ROUNDS; round++) {
    const sums = [
      [0, 0, 0],
      [0, 0, 0],
    ];
    const counts = [0, 0];
    const [[r0, g0, b0], [r1, g1, b1]] = centres;
    for (const i of pixels) {
      const [r, g, b] = [rgb[i], rgb[i + 1], rgb[i + 2]];
      const toDark = (r - r0) ** 2 + (g - g0) ** 2 + (b - b0) ** 2;
      const toLight = (r - r1) ** 2 + (g - g1) ** 2 + (b - b1) ** 2;
      const group = toDark < toLight ? 0 : 1;
      counts[group]++;
      sums[group][0] += r;
      sums[group][1] += g;
      sums[group][2] += b;
    }
    if (!counts[0] || !counts[1]) break;
    centres = sums.map(([r, g, b], group): Rgb => [r / counts[group], g / counts[group], b / counts[group]]);
    larger = centres[counts[0] >= counts[1] ? 0 : 1];
  }
  return larger;
}
