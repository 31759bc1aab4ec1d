import { blankProbability, codeOf, scoreInBatches } from '../cells/model.ts';
import { normCode } from '../colour/codes.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { CellPatch } from '../image/types.ts';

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

type Shift = (typeof SHIFTS)[number];

/**
 * Reads some cells of a code again, each cut with seven small shifts. A real code is read nearly whatever the cut; one that
 * came about by chance falls apart. Answers the share of cells that read as `code` in most cuts.
 */
export async function keySupport(
  model: ModelSession,
  code: string,
  cells: readonly number[],
  cropShifted: (cell: number, shift: Shift) => CellPatch,
): Promise<number> {
  const cuts = cells.flatMap((i) => SHIFTS.map((shift) => cropShifted(i, shift)));
  const agrees: boolean[] = [];
  for await (const [, scores, i] of scoreInBatches(model, [...cuts.keys()], (cut) => cuts[cut], BATCH)) {
    agrees.push((blankProbability(scores, i) ?? 0) < 0.5 && normCode(codeOf(scores, i)) === code);
  }
  const isStable = (_: number, i: number) =>
    agrees.slice(i * SHIFTS.length, (i + 1) * SHIFTS.length).filter(Boolean).length >= MOST;
  return cells.filter(isStable).length / cells.length;
}
