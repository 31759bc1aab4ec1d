import { cropCode } from '../cells/crop.ts';
import { blankProbability, codeOf, scoreInBatches } from '../cells/model.ts';
import { normCode } from '../colour/codes.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';

/** In pixels, right and down. */
const SHIFTS = [
  [0, 0],
  [-2, 0],
  [2, 0],
  [0, -2],
  [0, 2],
  [-1, -1],
  [1, 1],
] as const;
const MOST = 4;
const BATCH = 512;

/**
 * Reads a sample of a code's cells again, each cut with seven small shifts. A real code is read nearly whatever the
 * cut; one that came about by chance falls apart. Answers how many of `n` cells read as `code` in most cuts.
 */
export async function keySupport(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  cells: readonly number[],
  code: string,
  most: number,
): Promise<{ n: number; stable: number }> {
  const step = Math.max(1, Math.ceil(cells.length / most));
  const sample = cells.filter((_, i) => i % step === 0);
  const cuts = sample.flatMap((i) => SHIFTS.map((shift) => cropCode(image, loc, i, { shift })));
  const agrees: boolean[] = [];
  for await (const [, scores, i] of scoreInBatches(model, [...cuts.keys()], (cut) => cuts[cut], BATCH)) {
    agrees.push((blankProbability(scores, i) ?? 0) < 0.5 && normCode(codeOf(scores, i)) === code);
  }
  const isStable = (_: number, i: number) =>
    agrees.slice(i * SHIFTS.length, (i + 1) * SHIFTS.length).filter(Boolean).length >= MOST;
  return { n: sample.length, stable: sample.filter(isStable).length };
}
