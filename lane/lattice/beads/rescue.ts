import { type EngineContext, trace } from '../../core/context.ts';
import type { ModelSessions } from '../../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../../image/types.ts';
import type { LocateOptions } from '../final-checks.ts';
import { isLattice, type Located } from '../geometry.ts';
import { beadLocate } from './detect.ts';
import { type BeadLattice, HEAT_STEP } from './fit.ts';
import { beadToLoc } from './to-lattice.ts';

const SURE = 0.9;
const MIN_PITCH = 3;
/** Cells are nearly square: otherwise one axis is wrong. */
const OBLONG = 1.25;
const SAME_PITCH = 0.02;
const AXES = ['pitchX', 'pitchY'] as const;

/**
 * Finds a chart's lattice by its beads, where the search for lines found none, more cells than it can judge, or so
 * large ones that they may be several. Null where the first answer stands.
 */
export async function rescueByBeads(
  ctx: EngineContext,
  sessions: ModelSessions,
  image: PixelImage,
  found: Located,
  locateAgain: (opts: LocateOptions) => Promise<Located>,
): Promise<GridGeometry | null> {
  if (!ctx.setting('BEAD_GRID') || !sessions.bcdet || !isSuspect(ctx, found)) return null;
  const beads = await beadLocate(ctx, sessions.bcdet, image).catch((error) => {
    trace(ctx, 'BEAD', () => `err ${error}`);
    return null;
  });
  trace(ctx, 'BEAD', () => JSON.stringify({ ...beads, heat: undefined }));
  if (!beads || !isCredible(beads, found)) return null;
  const { pitchX, pitchY, originX, originY } = beads;
  const again = await locateAgain({ forceGeom: [pitchX, pitchY, originX, originY] });
  if (!isLattice(again)) return beadToLoc(ctx, image, beads);
  return ctx.setting('BEAD_ETOP') ? withTopRow(again, beads) : again;
}

function isSuspect({ setting, run }: EngineContext, found: Located): boolean {
  if (!isLattice(found)) return true;
  const { X = 9, Y = 9 } = run.gridArb;
  const isHealthy = setting('BEAD_HEALTH_SKIP') && Math.min(X, Y) >= setting('BEAD_HEALTH_MIN');
  const longer = Math.max(found.pitchX, found.pitchY);
  const isOblong = longer > OBLONG * Math.min(found.pitchX, found.pitchY);
  return !isHealthy && (isOblong || longer >= setting('BEAD_SUSPECT_PITCH'));
}

function isCredible(beads: BeadLattice, found: Located): boolean {
  if (beads.conf < SURE || Math.min(beads.pitchX, beads.pitchY) <= MIN_PITCH) return false;
  if (!isLattice(found)) return true;
  const isSame = (axis: 'pitchX' | 'pitchY') => Math.abs(found[axis] / beads[axis] - 1) < SAME_PITCH;
  const wrong = AXES.filter((axis) => !isSame(axis));
  return wrong.length > 0 && wrong.every((axis) => isMultiple(found[axis], beads[axis]));
}

/** Whether a pitch is a larger one's half, third or another simple part: lines were missed, or found in codes. */
export function isMultiple(pitch: number, beadPitch: number): boolean {
  const halves = (2 * pitch) / beadPitch;
  return Math.round(halves) >= 3 && Math.abs(halves - Math.round(halves)) < 0.2;
}

/** Adds the row above a lattice when most of its places hold beads. */
function withTopRow(loc: GridGeometry, { heat }: BeadLattice): GridGeometry {
  const { originX, originY, pitchX, pitchY, cols } = loc;
  if (originY - pitchY / 2 < 0) return loc;
  const y = Math.round((originY - pitchY / 2) / HEAT_STEP);
  const isHot = (column: number): boolean => {
    const x = Math.round((originX + (column + 0.5) * pitchX) / HEAT_STEP);
    if (x < 0 || x >= heat.w || y >= heat.h) return false;
    let sum = 0;
    let count = 0;
    for (let row = Math.max(0, y - 2); row <= Math.min(heat.h - 1, y + 2); row++) {
      for (let at = Math.max(0, x - 2); at <= Math.min(heat.w - 1, x + 2); at++, count++) {
        sum += heat.values[row * heat.w + at];
      }
    }
    return sum >= 0.5 * count;
  };
  const hot = Array.from({ length: cols }, (_, column) => isHot(column)).filter(Boolean).length;
  return hot >= 0.6 * cols ? { ...loc, originY: originY - pitchY, rows: loc.rows + 1 } : loc;
}
