import type { Rgb } from '../colour/lab.ts';
import type { CellPatch } from '../image/types.ts';
import { median } from '../math/numeric.ts';

/** Pixels along each side of a cell's patch. */
export const CELL = 32;
export const CELL_PIXELS = CELL * CELL;

/** The median colour of a cell: a printed code or a grid line is too few pixels to move it. */
export function cellMedian(cell: CellPatch): Rgb {
  return [channelMedian(cell, 0), channelMedian(cell, 1), channelMedian(cell, 2)];
}

/** The mean of the two middle values of a channel's 1024, read off a histogram: this runs on every cell of a chart. */
function channelMedian(cell: CellPatch, channel: number): number {
  const counts = new Uint16Array(256);
  for (let i = channel; i < cell.length; i += 3) counts[cell[i]]++;
  let value = 0;
  let seen = counts[0];
  while (seen < CELL_PIXELS / 2) seen += counts[++value];
  if (seen > CELL_PIXELS / 2) return value;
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
  const apart: number[] = [];
  for (let y = 6; y < CELL - 6; y++) {
    for (let i = (y * CELL + 6) * 3; i < (y * CELL + CELL - 6) * 3; i += 3)
      apart.push(Math.abs(cell[i] - red) + Math.abs(cell[i + 1] - green) + Math.abs(cell[i + 2] - blue));
  }
  return apart.sort((one, other) => other - one)[STROKE - 1];
}

/** The colour in the middle of many, channel by channel: a few odd ones don't move it. */
export const middleColour = (colours: readonly Rgb[]): Rgb => [
  median(colours.map((colour) => colour[0])),
  median(colours.map((colour) => colour[1])),
  median(colours.map((colour) => colour[2])),
];
