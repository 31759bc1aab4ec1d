import { cropBox } from '../../cells/crop.ts';
import { codeOf } from '../../cells/model.ts';
import { normCode } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { shiftedBoxes } from '../block-crops.ts';
import type { LegendItem } from './items.ts';
import { voteOnCrops } from './tally.ts';

const SIZE = 64;
const MOST_OF_FIVE = 3;

/** Reads every code once more, as the grid's are read in doubt; what most readings surely say stands against its block's colour. */
export async function confirmCodes(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
  items: readonly LegendItem[],
): Promise<void> {
  const crops = items.map(({ block }) => stretchedCrops(image, block));
  // How a number is printed tells apart what a doubtful reading may mix up, so "H2" and "H02" vote against each other.
  const found = await voteOnCrops(ctx, model, crops, (scores, crop) => {
    const { lengths } = scores;
    if (!lengths) throw new Error('this model does not tell how long a number is printed');
    return codeOf({ ...scores, lengths }, crop);
  });
  for (const [i, winner] of found.entries()) {
    if (!winner || winner.votes < MOST_OF_FIVE || winner.margin < ctx.setting('LEG_HI_R')) continue;
    items[i].confirmed = items[i].code = normCode(winner.code) as string;
  }
}

const stretchedCrops = (image: PixelImage, block: PixelBox): CellPatch[] =>
  shiftedBoxes(image, block).flatMap(({ x0, y0, x1, y1 }) =>
    x1 - x0 < 6 || y1 - y0 < 6 ? [] : [cropBox(image, { x0, x1, y0, y1 }, SIZE)],
  );
