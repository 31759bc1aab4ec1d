import { bestClass } from '../cells/model.ts';
import { CELL } from '../cells/patch.ts';
import type { ModelSession } from '../core/sessions.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';
import { toPlanes } from '../image/planes.ts';
import type { CellPatch } from '../image/types.ts';
import { centred, paint, whiteCell } from './glyph-cell.ts';

const DIGITS = 10;
const INK_SHARE = 0.3;

/** A digit printed on a ruler or in a title as the digit models know it: black on white, at most three times enlarged. */
export function rocrMkCell32(glyph: PixelBox, ink: ArrayLike<number>, zw: number, zh: number): CellPatch {
  const { w: gw, h: gh } = boxSize(glyph);
  const scale = Math.min(24 / gh, 26 / gw, 3);
  const { width, height, left, top } = centred(gw, gh, scale);
  const cell = whiteCell();
  for (let ty = 0; ty < height; ty++) {
    const [y0, y1] = covered(ty, gh, height, glyph.y0, zh);
    for (let tx = 0; tx < width; tx++) {
      const [x0, x1] = covered(tx, gw, width, glyph.x0, zw);
      let inked = 0;
      for (let y = y0; y < y1; y++) for (let x = x0; x < x1; x++) inked += ink[y * zw + x];
      const area = (y1 - y0) * (x1 - x0);
      if (area > 0 && inked >= INK_SHARE * area) paint(cell, left + tx, top + ty, 0);
    }
  }
  return cell;
}

/** The source pixels under a target pixel, at least one, as far as they lie inside the raster. */
function covered(
  target: number,
  source: number,
  drawn: number,
  start: number,
  end: number,
): [number, number] {
  const from = Math.floor((target * source) / drawn);
  const to = Math.max(from + 1, Math.floor(((target + 1) * source) / drawn));
  return [Math.max(0, start + from), Math.min(end, start + to)];
}

export interface RulerDigit {
  /** The digit. */
  pn: number;
  /** Its probability. */
  pN: number;
}

/** Reads digit cells in one run; null when the run fails. */
export async function rocrReadDigits(
  sess: ModelSession,
  cells: readonly CellPatch[],
): Promise<RulerDigit[] | null> {
  if (!cells.length) return [];
  const answer = await sess.run({ img: toPlanes(cells, CELL) }).catch(() => null);
  if (!answer) return null;
  const { data } = answer.num;
  // Models may know more classes than the ten digits.
  const classes = Math.floor(data.length / cells.length);
  return cells.map((_, i) => {
    const pn = bestClass(data, i * classes, DIGITS);
    let sum = 0;
    for (let digit = 0; digit < DIGITS; digit++)
      sum += Math.exp(data[i * classes + digit] - data[i * classes + pn]);
    return { pn, pN: 1 / sum };
  });
}
