/*
 * Reads chip quantities with the legend's line model, while each code and body colour come from
 * the capsule. The lines of all chips go to the model in one call, and its answers are matched
 * back by index, so their order must hold.
 */
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { PixelImage } from '../../image/types.ts';
import { readLines, withMargin } from '../lines/line-model.ts';
import { linesOnBlock } from '../lines/print.ts';
import { wordsOf } from '../lines/wording.ts';
import { capsulesOf } from './capsules.ts';
import type { ChipStrip } from './find-strip.ts';
import type { ChipQuantity } from './quantity.ts';

/** Reads each chip's print as a line of a legend, whatever code it says: the chip's colour tells that. */
export async function readChipLines(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
  strip: ChipStrip,
): Promise<ChipQuantity[]> {
  const lines = capsulesOf(ctx, image, strip).flatMap((capsule) =>
    linesOnBlock(image, { ...capsule.box, colour: capsule.body }).map((line) => ({ capsule, line })),
  );
  const read = await readLines(
    model,
    image,
    lines.map(({ line }) => withMargin(line)),
  );
  return lines.flatMap(({ capsule: { code, body } }, i): ChipQuantity[] => {
    const { text, sure } = read[i];
    const { quantity } = wordsOf(text);
    // A quantity of 12 becomes the digits 1 and 2, both with the certainty of their whole line.
    // Null would give NaN digits here, but the next line drops it.
    const digits = [...String(quantity)].map((digit) => ({ digit: Number(digit), sure, likely: [] }));
    return quantity === null ? [] : [{ code, body, digits, by: 'whole' }];
  });
}
