import { bestClass } from '../cells/model.ts';
import { CELL } from '../cells/patch.ts';
import type { ModelSession } from '../core/sessions.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';
import { toPlanes } from '../image/planes.ts';
import type { CellPatch } from '../image/types.ts';
import { centred, paint, whiteCell } from './glyph-cell.ts';
import type { InkMask } from './ink.ts';

const DIGITS = 10;
const INK_SHARE = 0.3;

/** A digit printed on a ruler or in a title as the digit models know it: black on white, at most three times enlarged. */
export function rulerDigitCell(glyph: PixelBox, { ink, w, h }: InkMask): CellPatch {
  const size = boxSize(glyph);
  const scale = Math.min(24 / size.h, 26 / size.w, 3);
  const { width, height, left, top } = centred(size.w, size.h, scale);
  const cell = whiteCell();
  for (let ty = 0; ty < height; ty++) {
    const [y0, y1] = covered(ty, size.h, height, glyph.y0, h);
    for (let tx = 0; tx < width; tx++) {
      const [x0, x1] = covered(tx, size.w, width, glyph.x0, w);
      let inked = 0;
      for (let y = y0; y < y1; y++) for (let x = x0; x < x1; x++) inked += ink[y * w + x];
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
  digit: number;
  /** Its probability. */
  sureness: number;
}

/** Reads digit cells in one run; null when the run fails. */
export async function readDigitCells(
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
    const digit = bestClass(data, i * classes, DIGITS);
    let sum = 0;
    for (let other = 0; other < DIGITS; other++)
      sum += Math.exp(data[i * classes + other] - data[i * classes + digit]);
    return { digit, sureness: 1 / sum };
  });
}
