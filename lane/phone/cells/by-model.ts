import { isPlain } from '../../cells/crop.ts';
import { topProbability } from '../../cells/logits.ts';
import {
  blankProbability,
  type CellScores,
  codeOf,
  LETTER_CLASSES,
  NUMBER_CLASSES,
  scoreCells,
} from '../../cells/model.ts';
import { CELL, cellMedian } from '../../cells/patch.ts';
import type { ModelSession, OcrRead } from '../../core/sessions.ts';
import type { CellPatch } from '../../image/types.ts';
import { firstsAlike } from './alike.ts';

export const NOTHING: OcrRead = { text: '', conf: 0 };
/** More take a phone more memory, and no less time. */
const AT_ONCE = 64;
/** From there on a reading also holds for cells that look the same. */
const SURE = 0.9;

interface ModelRead {
  read: OcrRead;
  isSure: boolean;
}

/**
 * Reads cells with the model made for them, which is much quicker than reading texts, and better with small ones. Of cells
 * that look alike it sees one, unless it isn't sure of that.
 */
export async function readByModel(model: ModelSession, cells: readonly CellPatch[]): Promise<OcrRead[]> {
  const printed = cells.filter((cell) => !isPlain(cell, cellMedian(cell)));
  const firstOf = new Map(firstsAlike(printed).map((first, i) => [printed[i], printed[first]]));
  const seen = new Map<CellPatch, ModelRead>();
  const readingOf = (cell: CellPatch) => seen.get(cell) ?? seen.get(firstOf.get(cell) ?? cell);
  await look(model, [...new Set(firstOf.values())], seen);
  const doubtful = printed.filter((cell) => !seen.has(cell) && !readingOf(cell)?.isSure);
  await look(model, doubtful, seen);
  return cells.map((cell) => readingOf(cell)?.read ?? NOTHING);
}

async function look(
  model: ModelSession,
  cells: readonly CellPatch[],
  seen: Map<CellPatch, ModelRead>,
): Promise<void> {
  for (let start = 0; start < cells.length; start += AT_ONCE) {
    const part = cells.slice(start, start + AT_ONCE);
    const scores = await scoreCells(model, part, CELL);
    for (const [at, cell] of part.entries()) seen.set(cell, readOf(scores, at));
  }
}

function readOf(scores: CellScores, cell: number): ModelRead {
  const blank = blankProbability(scores, cell) ?? 0;
  if (blank >= 0.5) return { read: NOTHING, isSure: blank >= SURE };
  const letter = topProbability(scores.letter, cell * LETTER_CLASSES, LETTER_CLASSES);
  const number = topProbability(scores.num, cell * NUMBER_CLASSES, NUMBER_CLASSES);
  const conf = Math.min(letter, number);
  return { read: { text: codeOf(scores, cell), conf }, isSure: Math.min(conf, 1 - blank) >= SURE };
}
