/*
 * Corrects a chart's key and cells with a second, textual reading. The key's review needs a
 * declared legend and a strip of chips; its corrections share one review object and run one after
 * another, and its report goes back to the caller. The cells' rereading is separate and needs only
 * the stored logits.
 */
import { countCells } from '../../cells/cell-codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { legendQtyPpAudit } from '../../phone/legend/audit.ts';
import { purgeByColour, purgeWithoutChip } from '../../phone/review/purge.ts';
import { reclaimCells } from '../../phone/review/reclaim.ts';
import { rereadCells } from '../../phone/review/reread-cells.ts';
import { addSeenKeys, openReview, reviewQuantities, type TextReview } from '../../phone/review/review.ts';
import { takeOverKey } from '../../phone/review/take-over.ts';
import type { RecognitionRun, RunGrid } from '../state.ts';
import { welcome } from './welcome.ts';

/** Has the key's chips read as text a second time, and corrects the key by that. */
export async function reviewKey(ctx: EngineContext, run: RecognitionRun): Promise<object | null> {
  const { grid, legend, picture, sessions } = run;
  const { declared } = legend;
  const strip = grid.chips?.rows.length ? grid.chips : null;
  if (!ctx.setting('LEGQTY_PP') || !declared || !strip) return null;
  // A failed audit becomes null and still goes to `openReview`, whose empty result ends the
  // review.
  const audit = await legendQtyPpAudit(ctx, sessions, picture, grid.loc, strip).catch(() => null);
  const { codes, colours } = grid;
  const counts = countCells(codes);
  const review = openReview({ legend, declared, codes, colours, counts, image: picture, strip }, audit);
  if (!review) return null;
  reviewQuantities(review);
  const corrections = [
    [ctx.setting('LEGKEY_PP'), () => addSeenKeys(ctx, review)],
    [ctx.setting('LEGKEY_SOLO'), () => takeOverKey(ctx, review)],
    [ctx.setting('LEGKEY_PURGE'), () => purgeByColour(ctx, review)],
    [ctx.setting('LEGKEY_CHIP'), () => purgeWithoutChip(review)],
    [ctx.setting('LEG_RECLAIM'), () => reclaim(ctx, grid, review)],
  ] as const;
  // Awaiting in turn keeps the order of the table. A correction that throws is swallowed, what it
  // had changed by then remains, and the next one still runs.
  for (const [isWanted, correct] of corrections) if (isWanted) await welcome(correct);
  return review.report;
}

function reclaim(ctx: EngineContext, grid: RunGrid, review: TextReview): void {
  // If `reclaimCells` throws, `filled` keeps its old value, as the assignment comes last.
  grid.filled = Math.max(0, grid.filled - reclaimCells(ctx, review));
}

export async function rereadAsText(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { grid, legend, picture, sessions } = run;
  const { logits } = grid;
  // The spread narrows `logits` to non-null but copies only the top level: writes into the shared
  // arrays reach the run's grid, a field replaced on the copy doesn't.
  if (logits) await welcome(() => rereadCells(ctx, sessions, picture, { ...grid, logits }, legend));
}
