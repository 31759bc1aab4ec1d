import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { blockCrops } from '../block-crops.ts';
import { voteOnCrops } from '../scan/tally.ts';
import type { StripItem } from './item.ts';

const MIN_VOTES = 3;
const MIN_MARGIN = 3;
const UNKNOWN: Rgb = [245, 245, 245];

/** The code that most readings of a whole badge or bar agree on, watermark and all; null where none is clear. */
export async function voteOnItems(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
  items: readonly StripItem[],
): Promise<(string | null)[]> {
  const crops = items.map(({ box }) => blockCrops(image, box, meanColour(image, box)));
  // The votes only improve on what was read already.
  const winners = await voteOnCrops(ctx, model, crops).catch(() => []);
  return winners.map((winner) =>
    winner && winner.votes >= MIN_VOTES && winner.margin >= MIN_MARGIN ? winner.code : null,
  );
}

function meanColour({ rgb, w, h }: PixelImage, { x0, x1, y0, y1 }: PixelBox): Rgb {
  const sums = [0, 0, 0];
  let count = 0;
  for (let y = y0; y < Math.min(h, y1); y += 2) {
    for (let x = x0; x < Math.min(w, x1); x += 2, count++) {
      for (let channel = 0; channel < 3; channel++) sums[channel] += rgb[3 * (y * w + x) + channel];
    }
  }
  if (!count) return UNKNOWN;
  return [Math.round(sums[0] / count), Math.round(sums[1] / count), Math.round(sums[2] / count)];
}
