import { nameBlackBeads } from '../../cells/black-beads.ts';
import { cropCells, cropCode, squeezeOf } from '../../cells/crop.ts';
import { readProbability } from '../../cells/logits.ts';
import { estimatePaperBase, hasWatermark } from '../../cells/paper-base.ts';
import { recognizeCells } from '../../cells/read.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { boxKey } from '../../text/crop-readers.ts';
import { breathe } from '../breathe.ts';
import type { PhoneRun } from '../state.ts';
import { NOTHING } from './by-model.ts';
import { cellAt, cellBox } from './print.ts';

/**
 * Reads the cells of the lattice found for all who ask for them later. Together they tell more than each by itself: beads
 * of one colour agree on their code, and what is drawn into every empty cell is none.
 */
export async function readTogether(
  ctx: EngineContext,
  { picture, loc, cellReads }: PhoneRun,
  cell: ModelSession,
): Promise<void> {
  const { cols, pitchX, pitchY } = loc;
  const cells = cropCells(picture, loc);
  await breathe();
  const paper = estimatePaperBase(picture, loc);
  const read = await recognizeCells(
    ctx,
    cells,
    { cell },
    {
      cols,
      pitch: Math.min(pitchX, pitchY),
      squeeze: squeezeOf(loc),
      isWatermarked: paper !== null && hasWatermark(ctx, paper),
      cropCode: (index) => cropCode(picture, loc, index),
    },
  );
  const { codes, logits } = read;
  if (paper) nameBlackBeads({ ...read, cells, logits }, paper.base);
  for (const [i, text] of codes.entries()) {
    const box = cellBox(picture, loc, cellAt(i, cols));
    const conf = logits ? readProbability(logits, i) : 1;
    if (box) cellReads.cache.set(boxKey(box), text ? { text, conf } : NOTHING);
  }
}
