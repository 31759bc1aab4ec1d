import { scoreAlike } from '../../cells/alike.ts';
import { isPlain } from '../../cells/crop.ts';
import { readProbability } from '../../cells/logits.ts';
import { blankProbability, type CellScores, codeOf } from '../../cells/model.ts';
import { cellMedian } from '../../cells/patch.ts';
import type { ModelSession, OcrRead } from '../../core/sessions.ts';
import type { CellPatch } from '../../image/types.ts';
import { breathe } from '../breathe.ts';

export const NOTHING: OcrRead = { text: '', conf: 0 };
/** More take a phone more memory, and no less time. */
const AT_ONCE = 64;
/** To cut so many takes long enough to be noticed. */
const MANY = 500;

/** Reads cells with the model made for them, which is much quicker than reading texts, and better with small ones. */
export async function readByModel(model: ModelSession, cells: readonly CellPatch[]): Promise<OcrRead[]> {
  const colours = cells.map(cellMedian);
  if (cells.length > MANY) await breathe();
  const printed = [...cells.keys()].filter((i) => !isPlain(cells[i], colours[i]));
  const scores = await scoreAlike(
    model,
    printed.map((i) => cells[i]),
    printed.map((i) => colours[i]),
    AT_ONCE,
  );
  const reads = cells.map(() => NOTHING);
  for (const [entry, i] of printed.entries()) reads[i] = readOf(scores, entry);
  return reads;
}

function readOf(scores: CellScores, cell: number): OcrRead {
  if ((blankProbability(scores, cell) ?? 0) >= 0.5) return NOTHING;
  return { text: codeOf(scores, cell), conf: readProbability(scores, cell) };
}
