import { topProbability } from '../cells/logits.ts';
import { bestClass } from '../cells/model.ts';
import type { ModelSession } from '../core/sessions.ts';
import { toPlanes } from '../image/planes.ts';
import type { CellPatch } from '../image/types.ts';
import type { PixelBox } from './badge.ts';
import { paint } from './cells.ts';

const SIZE = 32;
const DIGITS = 10;
const INK_SHARE = 0.3;

/** A digit printed on a ruler or in a title as the digit models know it: black on white, at most three times enlarged. */
export function rocrMkCell32(glyph: PixelBox, ink: ArrayLike<number>, zw: number, zh: number): CellPatch {
  const gw = glyph.x1 - glyph.x0 + 1;
  const gh = glyph.y1 - glyph.y0 + 1;
  const scale = Math.min(24 / gh, 26 / gw, 3);
  const width = Math.max(1, Math.round(gw * scale));
  const height = Math.max(1, Math.round(gh * scale));
  const left = (SIZE - width) >> 1;
  const top = (SIZE - height) >> 1;
  const cell = new Uint8Array(SIZE * SIZE * 3).fill(255);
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
  const answer = await sess.run({ img: toPlanes(cells, SIZE) }).catch(() => null);
  if (!answer) return null;
  const { data } = answer.num;
  // Models may know more classes than the ten digits.
  const classes = Math.floor(data.length / cells.length);
  return cells.map((_, i) => ({
    pn: bestClass(data, i * classes, DIGITS),
    pN: topProbability(data, i * classes, DIGITS),
  }));
}
