import { calibrate, settleOnCodes } from '../../calibration/calibrate.ts';
import { readingClearness } from '../../calibration/code-clearness.ts';
import { focusOnCodes } from '../../calibration/code-size.ts';
import { followPrint } from '../../calibration/follow-print.ts';
import { settleSize } from '../../calibration/printed-size.ts';
import type { EngineContext } from '../../core/context.ts';
import { update } from '../../core/update.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { showsStripes } from '../../image/screen-stripes.ts';
import { GR } from '../../lattice/features.ts';
import { brightnessOf, settleLattice } from '../../lattice/settle.ts';
import { endAboveChips } from '../../legend/chips/swallowed.ts';
import { refuse } from '../assemble.ts';
import type { RecognitionRun, RunGrid, RunPicture } from '../state.ts';
import { findLattice } from './find-lattice.ts';

/** Settles the chart's lattice: the one that a person confirmed, or the one found. */
export async function geometry(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { sessions, given, marks } = run;
  if (marks.grid) return;
  ctx.host.progress?.({ stage: 'lane:locate' });
  if (given) run.grid.loc = await settleGiven(run, given);
  else {
    const found = await findLattice(ctx, run);
    if (!found) return refuse(ctx, run, { reason: 'locate_failed' });
    if ('tooLarge' in found) return refuse(ctx, run, { reason: 'grid_too_large', maxGrid: GR });
    update(run.grid, await settleFound(ctx, run, found));
  }
  if (ctx.setting('SWALLOW_STRIP') && ctx.setting('CHIP_ROUTE') !== 'off') {
    update(run.grid, await endAboveChips(ctx, sessions.cell, run.picture, run.grid.loc));
  }

  const maxCells = ctx.setting('SIZE_CAP_CELLS');
  const { cols, rows } = run.grid.loc;
  if (maxCells && cols * rows > maxCells) {
    refuse(ctx, run, { reason: 'grid_too_large', cols, rows, maxCells });
  }
}

/** Gives a lattice the size that the chart's print tells, and sets it onto the codes. */
async function settleFound(
  ctx: EngineContext,
  { sessions, picture, marks }: RecognitionRun,
  found: GridGeometry,
): Promise<Partial<RunGrid>> {
  const isPhoto = picture.taken !== null || isStraightScreen(picture, found);
  const sized = await settleSize(ctx, sessions, picture, found, isPhoto);
  return { ...sized, ...(await calibrate(ctx, sessions, picture, sized.loc, marks.keepsOrigin ?? false)) };
}

/** In smaller cells codes look like a screen's stripes. */
const LARGE_CELL = 24;

/** Whether a screen was photographed so straight that it didn't have to be set upright. */
const isStraightScreen = (picture: RunPicture, { pitchX, pitchY }: GridGeometry): boolean =>
  Math.min(pitchX, pitchY) >= LARGE_CELL && showsStripes(picture);

/** Codes that are so much clearer where a person laid the lattice tell that it was moved onto something else than lines. */
const RATHER = 1.5;

/**
 * A lattice laid by hand comes to lie on the chart's lines, unless it then cuts through the codes. Where none are drawn,
 * it follows the codes themselves.
 */
async function settleGiven(
  { sessions: { cell }, picture }: RecognitionRun,
  given: GridGeometry,
): Promise<GridGeometry> {
  const settled = settleLattice(brightnessOf(picture), given);
  const isMoved =
    (await readingClearness(cell, picture, given)) <=
    RATHER * (await readingClearness(cell, picture, settled));
  const rows = await followPrint(cell, picture, isMoved ? settled : given, 'Y');
  const onPrint = await followPrint(cell, picture, rows, 'X');
  return settleOnCodes(cell, picture, await focusOnCodes(cell, picture, onPrint));
}
