import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { Lean } from '../../image/lean.ts';
import { measureTilt } from '../../image/tilt.ts';
import type { PixelImage } from '../../image/types.ts';
import { emptyKey } from '../key.ts';
import { scoreEdges } from '../lattice/edge-cells.ts';
import { decline } from '../progress.ts';
import type { PhoneRun } from '../state.ts';

/*
 * What a phone can't read the server can, and had better be asked for it at once: to try every lattice and reader in vain
 * takes ten times as long as to read a chart.
 */

/** A line that leans more leaves its row of cells on all but the smallest charts. */
const MOST = 0.02;

/** Only the server sets photographs upright. */
export function requireStraight(ctx: EngineContext, run: PhoneRun): void {
  if (steepest(run.picture) > MOST) decline(ctx, run, '图片倾斜');
}

/** How much the line leans that leans most. */
function steepest(picture: PixelImage): number {
  const { upright, level } = measureTilt(picture);
  const most = ({ slope, spread }: Lean, across: number) => Math.abs(slope) + (Math.abs(spread) * across) / 2;
  return Math.max(most(upright, picture.w), most(level, picture.h));
}

const ANY_CODE = { ...emptyKey(), codes: new Set(MARD.keys()) };

/** So many of the cells at a lattice's edges show codes where it holds; small print hides one now and then. */
const LEGIBLE = 0.8;

/**
 * Where few cells were read, the lattice found may still hold on a chart with few beads. When not even its edges read as
 * codes of any bead, print is too poor for this phone, or no lattice that it finds fits.
 */
export async function requireLegible(ctx: EngineContext, run: PhoneRun): Promise<void> {
  if (run.beads || !run.sessions.cell) return;
  const { share } = await scoreEdges(ctx, { ...run, key: ANY_CODE }, run.loc, { cells: 32, seed: 777 });
  if (share < LEGIBLE) decline(ctx, run, '格内色号读不出');
}
