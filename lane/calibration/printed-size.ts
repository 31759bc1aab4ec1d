import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSessions } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import { losesCodes } from '../lattice/printed-codes.ts';
import { sizeByRulers } from '../rulers/size.ts';
import { sizeByTitle } from '../text/title-size.ts';

/**
 * Corrects a grid's size by what the chart itself says of it: the numbers on its rulers, or the size in its title when
 * they are silent. A reader that fails leaves the lattice as it is, and so does one that would cut off beads.
 */
export async function settleSize(
  ctx: EngineContext,
  { chipDigitText, cell }: Pick<ModelSessions, 'chipDigitText' | 'cell'>,
  image: PixelImage,
  loc: GridGeometry,
  isPhoto: boolean,
): Promise<GridGeometry> {
  try {
    const byRulers = chipDigitText && (await sizeByRulers(chipDigitText, image, loc, isPhoto));
    const printed = byRulers ?? (await sizeByTitle(ctx, image, loc));
    return printed && !(await losesCodes(cell, image, loc, printed)) ? printed : loc;
  } catch (error) {
    trace(ctx, 'PRINTED_SIZE', () => `failed: ${error}`);
    return loc;
  }
}
