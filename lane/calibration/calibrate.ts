import type { EngineContext } from '../core/context.ts';
import type { ModelSessions } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import { focusOnCodes } from './code-size.ts';
import { followPrint } from './follow-print.ts';
import { settleOrigin } from './origin.ts';

export interface Calibrated {
  loc: GridGeometry;
  /** The columns follow the codes' print, which had run away from the colours. */
  followsPrint: boolean;
}

/** Moves a found lattice to where the codes of its cells stand. The rows that rulers measured stay. */
export async function calibrate(
  { setting }: EngineContext,
  { cell }: Pick<ModelSessions, 'cell'>,
  image: PixelImage,
  found: GridGeometry,
  keepsOrigin: boolean,
): Promise<Calibrated> {
  let loc = await focusOnCodes(cell, image, found);
  if (!found.rulerFixed && !setting('ROWCALIB_OFF')) loc = await followPrint(cell, image, loc, 'Y');
  if (!found.rulerFixed && !keepsOrigin && !setting('OYCALIB_OFF')) {
    const moved = await settleOrigin(cell, image, loc);
    // Small codes in a corner are in the middle of their cells only now.
    if (moved !== loc) loc = await focusOnCodes(cell, image, moved);
  }
  const settled = setting('COLCALIB') ? await followPrint(cell, image, loc, 'X') : loc;
  return { loc: settled, followsPrint: settled !== loc };
}
