import type { EngineContext } from '../core/context.ts';
import type { ModelSessions } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import { calibCols } from './columns.ts';
import { clarity, settleOrigin } from './origin.ts';
import { calibRows } from './row-pitch.ts';

/** By how much clearer codes must read for a lattice to follow their print. */
const CLEARER = 1.2;
const LEAST_GAIN = 0.6;

export interface Calibrated {
  loc: GridGeometry;
  /** The columns follow the codes' print, which had run away from the colours. */
  followsPrint: boolean;
}

/** Moves a found lattice to where the codes of its cells stand. What rulers measured stays. */
export async function calibrate(
  ctx: EngineContext,
  { cell }: Pick<ModelSessions, 'cell'>,
  image: PixelImage,
  found: GridGeometry,
  keepsOrigin: boolean,
): Promise<Calibrated> {
  /** Ink alone can mislead: the codes must read clearer, too. */
  const isBetter = async (now: GridGeometry, next: GridGeometry): Promise<boolean> => {
    const before = await clarity(cell, image, now);
    const after = await clarity(cell, image, next);
    return after >= CLEARER * before && after - before >= LEAST_GAIN;
  };
  let loc = found;
  const rows = found.rulerFixed ? found : calibRows(ctx, image, found);
  if (rows !== found && (await isBetter(found, rows))) loc = rows;
  if (!keepsOrigin && !ctx.setting('OYCALIB_OFF')) loc = await settleOrigin(cell, image, loc);
  const columns = calibCols(ctx, image, loc);
  const followsPrint = columns !== null && (await isBetter(loc, { ...loc, ...columns }));
  return { loc: followsPrint ? { ...loc, ...columns } : loc, followsPrint };
}
