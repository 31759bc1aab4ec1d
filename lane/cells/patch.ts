import { colourDistance, type Rgb } from '../colour/lab.ts';
import type { CellPatch } from '../image/types.ts';
import { median } from '../math/numeric.ts';

/** Pixels along each side of a cell's patch. */
export const CELL = 32;
export const CELL_PIXELS = CELL * CELL;

/** The median colour of a cell: a printed code or a grid line is too few pixels to move it, unless the cell is small. */
export function cellMedian(cell: CellPatch): Rgb {
  return [channelMedian(cell, 0), channelMedian(cell, 1), channelMedian(cell, 2)];
}

/** Rows of a patch above and below a code, and the columns that round beads leave no corner in. */
const BESIDE_CODE = [1, 2, 3, 4, 27, 28, 29, 30];
const MIDDLE = [4, 28] as const;

/** The colour of a small cell, which its code fills but for a little above and below. */
export function colourBesideCode(cell: CellPatch): Rgb {
  const [left, right] = MIDDLE;
  const width = (right - left) * 3;
  const beside = new Uint8Array(BESIDE_CODE.length * width);
  for (const [i, row] of BESIDE_CODE.entries()) {
    const start = (row * CELL + left) * 3;
    beside.set(cell.subarray(start, start + width), i * width);
  }
  return cellMedian(beside);
}

/** How often a channel has each level; for every cell of a chart anew, making room takes longer than counting. */
const counts = new Uint16Array(256);

/** The mean of a channel's two middle values. */
function channelMedian(pixels: Uint8Array, channel: number): number {
  const half = pixels.length / 6;
  counts.fill(0);
  for (let i = channel; i < pixels.length; i += 3) counts[pixels[i]]++;
  let value = 0;
  let seen = counts[0];
  while (seen < half) seen += counts[++value];
  if (seen > half) return value;
  let next = value + 1;
  while (!counts[next]) next++;
  return (value + next) / 2;
}

/** The share of rows, channel by channel, that stray far from the cell's own colour: what is printed shows up there. */
export function inkShare(cell: CellPatch, median: Rgb): number {
  const limit = (median[0] + median[1] + median[2]) * 0.5 + 60;
  let strays = 0;
  for (let row = 0; row < cell.length; row += CELL * 3) {
    for (let channel = 0; channel < 3; channel++) {
      let sum = 0;
      for (let i = row + channel; i < row + CELL * 3; i += 3) sum += Math.abs(cell[i] - median[channel]);
      if (sum > limit) strays++;
    }
  }
  return strays / (CELL * 3);
}

/** The pixels of a short stroke. */
const STROKE = 8;

/** How far the pixels that stand out most in a cell's middle differ from its colour. */
export function markIn(cell: CellPatch): number {
  const [red, green, blue] = cellMedian(cell);
  const furthest = new Array<number>(STROKE).fill(0);
  for (let y = 6; y < CELL - 6; y++) {
    for (let i = (y * CELL + 6) * 3; i < (y * CELL + CELL - 6) * 3; i += 3) {
      const apart = Math.abs(cell[i] - red) + Math.abs(cell[i + 1] - green) + Math.abs(cell[i + 2] - blue);
      let place = STROKE - 1;
      if (apart <= furthest[place]) continue;
      for (; place > 0 && furthest[place - 1] < apart; place--) furthest[place] = furthest[place - 1];
      furthest[place] = apart;
    }
  }
  return furthest[STROKE - 1];
}

/** The colour in the middle of many, channel by channel: a few odd ones don't move it. */
export const middleColour = (colours: readonly Rgb[]): Rgb => [
  median(colours.map((colour) => colour[0])),
  median(colours.map((colour) => colour[1])),
  median(colours.map((colour) => colour[2])),
];

/** Cells of one bead, or of one paper, differ by no more. */
const SAME_COLOUR = 12;

export const isOneColour = (one: Rgb, other: Rgb): boolean => colourDistance(one, other) <= SAME_COLOUR;

export function areOneColour(colours: readonly Rgb[]): boolean {
  const middle = middleColour(colours);
  return colours.every((colour) => isOneColour(colour, middle));
}

/** What some cells look like on average. */
export function meanPatch(cells: readonly CellPatch[]): CellPatch {
  const sums = new Float64Array(cells[0].length);
  for (const cell of cells) for (let i = 0; i < sums.length; i++) sums[i] += cell[i];
  return Uint8Array.from(sums, (sum) => sum / cells.length);
}
