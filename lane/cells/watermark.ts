import { CELL_PIXELS, cellMedian, inkShare } from '../colour/stats.ts';
import type { CellPatch } from '../image/types.ts';

/** Mean, spread and weight of each feature as fitted to cells of watermarked charts. */
const BLANKNESS = { mean: 0.017, spread: 0.0665, weight: 2.71 };
const INK = { mean: 0.4758, spread: 0.1892, weight: 0.9902 };
const NEAR_WHITE = { mean: 0.0953, spread: 0.181, weight: 1.0213 };
const PINK = { mean: 0.2662, spread: 0.3381, weight: 0.964 };
const INTERCEPT = -3.3095;

const term = (value: number, { mean, spread, weight }: typeof INK) => (weight * (value - mean)) / spread;

/** How surely a cell of a watermarked chart is empty, from the model's own blank probability and three shares. */
export function wmBlankScore(p: number, ink: number, fw: number, fp: number): number {
  const z = INTERCEPT + term(p, BLANKNESS) + term(ink, INK) + term(fw, NEAR_WHITE) + term(fp, PINK);
  return 1 / (1 + Math.exp(-z));
}

/** The score of a cell that the model gave blank probability `p`. */
export function wmCellScore(cell: CellPatch, p: number): number {
  let white = 0;
  let pink = 0;
  for (let i = 0; i < cell.length; i += 3) {
    const red = cell[i];
    const green = cell[i + 1];
    const blue = cell[i + 2];
    if (red > 235 && green > 235 && blue > 235) white++;
    if (red > 180 && red - green > 18 && Math.abs(red - blue) < 45) pink++;
  }
  return wmBlankScore(p, inkShare(cell, cellMedian(cell)), white / CELL_PIXELS, pink / CELL_PIXELS);
}
