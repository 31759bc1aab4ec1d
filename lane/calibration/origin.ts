import { cropCell } from '../cells/crop.ts';
import { readMargin } from '../cells/logits.ts';
import { blankProbability, scoreCells } from '../cells/model.ts';
import { CELL } from '../cells/patch.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';

const SAMPLE = 64;
/** Codes that are read with such a lead stand in the middle of their cells. */
const CLEAR = 4;
/** How much clearer codes must become for the lattice to move. */
const GAIN = 1.5;
/** Shares of a cell by which an axis can be off: a lattice that fits the print but not the lines. */
const SHIFTS = [-1 / 2, -1 / 3, -1 / 6, 1 / 6, 1 / 3, 1 / 2];

/** Moves a lattice whose cells cut through the printed codes to where the model reads them best. */
export async function settleOrigin(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<GridGeometry> {
  let best = loc;
  const base = await clarity(model, image, loc);
  let clearest = base;
  for (const [origin, pitch] of [
    ['originY', 'pitchY'],
    ['originX', 'pitchX'],
  ] as const) {
    if (clearest >= CLEAR) break;
    const start = best;
    const needed = GAIN * clearest;
    for (const shift of SHIFTS) {
      const moved = { ...start, [origin]: start[origin] + shift * start[pitch] };
      const clear = await clarity(model, image, moved);
      if (clear > Math.max(needed, clearest)) [best, clearest] = [moved, clear];
    }
  }
  const dy = best.originY - loc.originY;
  return dy ? { ...best, oycalibAdopt: { dy, base: inHundredths(base), m: inHundredths(clearest) } } : best;
}

const inHundredths = (value: number): number => Math.round(100 * value) / 100;

/** By how much the best code leads, on average over some cells that hold one; 0 when none does. */
export async function clarity(model: ModelSession, image: PixelImage, loc: GridGeometry): Promise<number> {
  const cells = loc.cols * loc.rows;
  const count = Math.min(SAMPLE, cells);
  const sample = Array.from({ length: count }, (_, i) => Math.floor(((i + 0.5) * cells) / count));
  const scores = await scoreCells(
    model,
    sample.map((i) => cropCell(image, loc, i)),
    CELL,
  );
  const margins = sample.flatMap((_, i) =>
    (blankProbability(scores, i) ?? 0) < 0.7 ? [readMargin(scores.letter, scores.num, i)] : [],
  );
  return margins.length ? margins.reduce((sum, margin) => sum + margin, 0) / margins.length : 0;
}
