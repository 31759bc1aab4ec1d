import type { Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import type { CellPatch } from '../image/types.ts';
import { median } from '../math/numeric.ts';
import { CELL, CELL_PIXELS, cellMedian, inkShare } from './patch.ts';

/** Mean, spread and weight of each feature as fitted to cells of watermarked charts. */
const BLANKNESS = { mean: 0.017, spread: 0.0665, weight: 2.71 };
const INK = { mean: 0.4758, spread: 0.1892, weight: 0.9902 };
const NEAR_WHITE = { mean: 0.0953, spread: 0.181, weight: 1.0213 };
const PINK = { mean: 0.2662, spread: 0.3381, weight: 0.964 };
const INTERCEPT = -3.3095;

const term = (value: number, { mean, spread, weight }: typeof INK) => (weight * (value - mean)) / spread;

/** The model's own probability that a cell is empty, and the shares of it that are inked, nearly white and pink. */
interface Signs {
  blank: number;
  ink: number;
  white: number;
  pink: number;
}

/** How surely a cell of a watermarked chart is empty. */
export function emptyScore({ blank, ink, white, pink }: Signs): number {
  const score =
    INTERCEPT + term(blank, BLANKNESS) + term(ink, INK) + term(white, NEAR_WHITE) + term(pink, PINK);
  return 1 / (1 + Math.exp(-score));
}

/** Whether a cell that the model took for a bead, though it may be `blank`, shows nothing but a watermark. */
export function isWatermarkOnly(
  { setting }: EngineContext,
  cell: CellPatch,
  blank: number,
  pitch?: number,
): boolean {
  const median = cellMedian(cell);
  if (setting('WM_INK_GUARD') && hasPrintedCentre(cell, median, setting('WM_INK_GUARD_TH'))) return false;
  if (emptyScore(signsIn(cell, median, blank)) >= setting('WM_BLANK_TH')) return true;
  return setting('WM_STROKEFIX') && pitch !== undefined && pitch >= 22 && hasOnlyLightStrokes(cell, median);
}

function signsIn(cell: CellPatch, median: Rgb, blank: number): Signs {
  let white = 0;
  let pink = 0;
  for (let i = 0; i < cell.length; i += 3) {
    const red = cell[i];
    const green = cell[i + 1];
    const blue = cell[i + 2];
    if (red > 235 && green > 235 && blue > 235) white++;
    if (red > 180 && red - green > 18 && Math.abs(red - blue) < 45) pink++;
  }
  return { blank, ink: inkShare(cell, median), white: white / CELL_PIXELS, pink: pink / CELL_PIXELS };
}

const luma = (red: number, green: number, blue: number): number =>
  (299 * red + 587 * green + 114 * blue) / 1000;

const strayOf = (cell: CellPatch, i: number, [red, green, blue]: Rgb): number =>
  Math.abs(cell[i] - red) + Math.abs(cell[i + 1] - green) + Math.abs(cell[i + 2] - blue);

/** Whether at least `enough` pixels of the cell's middle are darker than its ground or of another colour. */
function hasPrintedCentre(cell: CellPatch, median: Rgb, enough: number): boolean {
  const ground = (median[0] + median[1] + median[2]) / 3;
  let ink = 0;
  for (let y = 9; y <= 22; y++) {
    for (let i = (y * CELL + 9) * 3; i <= (y * CELL + 22) * 3; i += 3) {
      if (luma(cell[i], cell[i + 1], cell[i + 2]) < ground - 30 || strayOf(cell, i, median) > 40) ink++;
    }
  }
  return ink >= enough;
}

/** A watermark's letters are light strokes on a light ground, where a printed code would leave dark pixels. */
function hasOnlyLightStrokes(cell: CellPatch, ground: Rgb): boolean {
  const groundLuma = luma(...ground);
  if (groundLuma < 170) return false;
  const strokes: number[] = [];
  let dark = 0;
  let darker = 0;
  for (let i = 0; i < cell.length; i += 3) {
    const light = luma(cell[i], cell[i + 1], cell[i + 2]);
    if (light < 130) dark++;
    if (light < groundLuma - 60) darker++;
    if (strayOf(cell, i, ground) > 90) strokes.push(light);
  }
  const share = strokes.length / CELL_PIXELS;
  return dark < 12 && darker < 51 && share >= 0.06 && share <= 0.7 && median(strokes) >= 165;
}
