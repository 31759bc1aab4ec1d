import { settleOrigin } from '../../calibration/origin.ts';
import type { EngineContext } from '../../core/context.ts';
import { latticeStraightened } from '../../image/straighten.ts';
import type { GridGeometry } from '../../image/types.ts';
import { GR } from '../../lattice/features.ts';
import { isLattice } from '../../lattice/geometry.ts';
import { locate } from '../../lattice/locate.ts';
import { refuse } from '../result.ts';
import type { RecognitionRun } from '../state.ts';

/** Settles the chart's lattice: the one that a person confirmed, or the one found. */
export async function geometry(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { sessions, rgb, w, h } = run;
  ctx.host.progress?.({ stage: 'lane:locate' });
  const confirmed = run.geomOverride && toWorkingPixels(run.geomOverride, run.scale);
  if (confirmed) run.loc = run.tilt ? latticeStraightened(confirmed, run.tilt, run) : confirmed;
  else {
    let loc = await locate(ctx, sessions, rgb, w, h);
    if (!loc) return refuse(ctx, run, { reason: 'locate_failed' });
    if ('tooLarge' in loc) return refuse(ctx, run, { reason: 'grid_too_large', maxGrid: GR });
    if (!ctx.setting('FS_RETRY_OFF') && isCollapsed(loc)) {
      const retried = await locate(ctx, sessions, rgb, w, h, { fstepAdaptive: true });
      if (isLattice(retried) && !isCollapsed(retried)) loc = retried;
    }
    run.loc = await settleOrigin(sessions.cell, run, loc);
  }

  const maxCells = ctx.setting('SIZE_CAP_CELLS');
  const { cols, rows } = run.loc;
  if (maxCells && cols * rows > maxCells) {
    refuse(ctx, run, { reason: 'grid_too_large', cols, rows, maxCells });
  }
}

/** A lattice from outside, whose counts may be fractions; null when it can't be one. */
function toWorkingPixels(given: GridGeometry, scale: number): GridGeometry | null {
  const { originX, originY, pitchX, pitchY, cols, rows } = given;
  if (!(pitchX > 0 && pitchY > 0 && cols > 0 && rows > 0)) return null;
  return {
    originX: originX * scale,
    originY: originY * scale,
    pitchX: pitchX * scale,
    pitchY: pitchY * scale,
    cols: Math.max(1, Math.trunc(cols)),
    rows: Math.max(1, Math.trunc(rows)),
  };
}

/** A grid in the image's very corner: most often a margin taken for cells. */
const isCollapsed = ({ originX, originY, pitchX, pitchY }: GridGeometry): boolean =>
  originX < 0.15 * pitchX && originY < 0.15 * pitchY;
