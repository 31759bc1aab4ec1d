import type { EngineContext } from '../core/context.ts';
import { openExtraModel } from '../core/model-sessions.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { CellPatch } from '../image/types.ts';
import type { CellCodes, CellRead } from './cell-codes.ts';
import { type CellLogits, readMargin, storeScores, topProbability } from './logits.ts';
import {
  blankProbability,
  codeOf,
  LETTER_CLASSES,
  NUMBER_CLASSES,
  scoreCells,
  scoreInBatches,
} from './model.ts';
import { paperLikeness } from './paper-likeness.ts';

/** The cells whose code was read with a margin below `limit`, the least sure ones first. */
function unsureCells(codes: CellCodes, logits: CellLogits, limit: number): number[] {
  return codes
    .flatMap((code, i) => (code === null ? [] : [{ i, margin: readMargin(logits, i) }]))
    .filter(({ margin }) => margin < limit)
    .sort((a, b) => a.margin - b.margin)
    .map(({ i }) => i);
}

/** Reads unsure cells again at twice the size; a code changes only where that reading is sure. */
export async function reread(
  ctx: EngineContext,
  { codes, logits }: CellRead,
  model: ModelSession,
  cropLarge: (index: number) => CellPatch,
): Promise<void> {
  const { setting, host } = ctx;
  if (!setting('REREAD64') || !logits) return;
  const unsure = unsureCells(codes, logits, setting('REREAD_GLO')).slice(0, setting('REREAD_MAX'));
  const chunk = setting('REREAD_CHUNK');
  const deadline = host.now() + setting('REREAD_MS');
  try {
    for (let start = 0; start < unsure.length && host.now() < deadline; start += chunk) {
      const batch = unsure.slice(start, start + chunk);
      const scores = await scoreCells(model, batch.map(cropLarge), 64);
      for (const [j, i] of batch.entries()) {
        const code = codeOf(scores, j);
        if (code === codes[i] || readMargin(scores, j) < setting('REREAD_HI')) continue;
        codes[i] = code;
        storeScores(logits, i, scores, j, blankProbability(scores, j));
      }
    }
  } catch {
    // A second opinion is welcome, not needed: what was changed so far stands.
  }
}

/** Noise is never read with such a margin. */
const PRINTED = 4;

/**
 * Empties cells in which a photograph's noise or a screen's own pixels passed for a code: without them less is left than
 * of real print, and the cells have the paper's colour.
 */
export async function emptyNoisy(
  { setting }: EngineContext,
  read: CellRead,
  model: ModelSession,
  cropSoft: (index: number) => CellPatch,
): Promise<void> {
  const { codes, medians, logits } = read;
  if (!logits) return;
  const likePaper = paperLikeness(read);
  const unsure = unsureCells(codes, logits, PRINTED);
  for await (const [i, scores, j] of scoreInBatches(model, unsure, cropSoft, setting('CELL_CHUNK'))) {
    const blank = Math.sqrt(logits.emptiness[i] * (blankProbability(scores, j) ?? 0));
    logits.emptiness[i] = blank;
    if (blank * likePaper(medians[i]) > codeProbability(logits, i)) codes[i] = null;
  }
}

/** How sure the model is of the code that it read. */
const codeProbability = ({ letters, numbers }: CellLogits, cell: number): number =>
  topProbability(letters, cell * LETTER_CLASSES, LETTER_CLASSES) *
  topProbability(numbers, cell * NUMBER_CLASSES, NUMBER_CLASSES);

/** Empties unsure cells that another model is certain are blank. */
export async function veto(ctx: EngineContext, { cells, codes, logits }: CellRead): Promise<void> {
  const { setting } = ctx;
  if (!setting('CELL_VETO') || !logits) return;
  try {
    const model = await openExtraModel(ctx, 'cellVeto', setting('CELL_VETO_MODEL'));
    const unsure = unsureCells(codes, logits, setting('CELL_VETO_GLO'));
    const most = setting('CELL_VETO_CHUNK');
    for await (const [i, scores, j] of scoreInBatches(model, unsure, (i) => cells[i], most)) {
      if ((blankProbability(scores, j) ?? 0) < setting('CELL_VETO_P')) continue;
      codes[i] = null;
      logits.emptiness[i] = 1;
    }
  } catch {
    // Without that model, or when it fails, the cells stay as they were read.
  }
}
