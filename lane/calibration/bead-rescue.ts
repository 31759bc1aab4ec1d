import { type EngineContext, trace } from '../core/context.ts';
import { pitchLead } from '../core/run-state.ts';
import type { ModelSession, ModelSessions } from '../core/sessions.ts';
import { type GridGeometry, isLattice, isSquare, type Located } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { findBeadLattice } from '../lattice/beads/detect.ts';
import { type BeadLattice, HEAT_STEP } from '../lattice/beads/fit.ts';
import type { LocateAgain } from '../lattice/final-checks.ts';
import { layBetweenBeads } from './bead-lattice.ts';
import { readingClearness } from './code-clearness.ts';

/** With a wrong pitch hardly a code can be read. To look for all beads takes long. */
const READABLE = 0.6;
const SURE = 0.9;
const MIN_PITCH = 3;
/** An error of that share of the pitch adds up to half a cell over a large chart. */
const SAME_PITCH = 0.003;
/** How much clearer codes must read for a pitch that could be either. */
const CLEARER = 1.15;
/** As clear are codes at least on the right lattice, however dim or blurred they are; on a wrong one they aren't. */
const BARELY = 0.06;

/**
 * Finds a chart's lattice by its beads, where the search for lines found none, more cells than it can judge, or a pitch
 * that it wasn't sure of. Null where the first answer stands.
 */
export async function rescueByBeads(
  ctx: EngineContext,
  sessions: ModelSessions,
  image: PixelImage,
  found: Located,
  locateAgain: LocateAgain,
): Promise<GridGeometry | null> {
  if (!ctx.setting('BEAD_GRID') || !sessions.bcdet || !isSuspect(ctx, found)) return null;
  if (isLattice(found) && (await readingClearness(sessions.cell, image, found)) >= READABLE) return null;
  const beads = await findBeadLattice(ctx, sessions.bcdet, image).catch((error) => {
    trace(ctx, 'BEAD', () => `err ${error}`);
    return null;
  });
  trace(ctx, 'BEAD', () => JSON.stringify({ ...beads, heat: undefined }));
  if (!beads || beads.conf < SURE || Math.min(beads.pitchX, beads.pitchY) <= MIN_PITCH) return null;
  if (!isSquare(beads))
    return isLattice(found) ? squareOnBeads(sessions.cell, image, found, beads, locateAgain) : null;
  const wrong = isLattice(found) ? AXES.filter((axis) => !isSame(found[axis], beads[axis])) : AXES;
  if (isLattice(found) && !wrong.length) {
    const moved = await onBeads(sessions.cell, image, found, beads);
    // Beads that the lattice cut through weren't counted among the chart's.
    return moved && latticeOf(ctx, sessions.gridcrop, image, { ...beads, ...moved }, locateAgain);
  }
  const next = await latticeOf(ctx, sessions.gridcrop, image, beads, locateAgain);
  if (!isLattice(found)) return next;
  const gain = wrong.every((axis) => isMultiple(found[axis], beads[axis])) ? 1 : CLEARER;
  const now = await readingClearness(sessions.cell, image, found);
  return (await readingClearness(sessions.cell, image, next)) >= gain * now ? next : null;
}

const AXES = ['pitchX', 'pitchY'] as const;

/**
 * Moiré may pass for beads that lie closer together along one axis. Since cells are square, the other one then tells the
 * pitch of both, if codes can be read on it.
 */
async function squareOnBeads(
  model: ModelSession,
  image: PixelImage,
  found: GridGeometry,
  { pitchX, pitchY }: BeadLattice,
  locateAgain: LocateAgain,
): Promise<GridGeometry | null> {
  const pitch = Math.max(pitchX, pitchY);
  const next = await locateAgain({ lines: { pitchX: pitch, pitchY: pitch } });
  if (!isLattice(next)) return null;
  const least = Math.max(BARELY, 2 * (await readingClearness(model, image, found)));
  return (await readingClearness(model, image, next)) >= least ? next : null;
}

const isSame = (pitch: number, beadPitch: number): boolean => Math.abs(pitch / beadPitch - 1) < SAME_PITCH;

/** The beads' centres must lie this far from the middle of their cells, as a share of the pitch. */
const BESIDE = 0.15;

/** The same cells moved onto their beads, or null where they lie there already or their codes got less clear. */
async function onBeads(
  model: ModelSession,
  image: PixelImage,
  found: GridGeometry,
  beads: GridGeometry,
): Promise<GridGeometry | null> {
  const away = (from: number, to: number, pitch: number) =>
    to - from - pitch * Math.round((to - from) / pitch);
  const x = away(found.originX, beads.originX, found.pitchX);
  const y = away(found.originY, beads.originY, found.pitchY);
  if (Math.abs(x) <= BESIDE * found.pitchX && Math.abs(y) <= BESIDE * found.pitchY) return null;
  const moved = { ...found, originX: found.originX + x, originY: found.originY + y };
  // Codes that lose their last digit at a cell's border read about as clearly as whole ones.
  return (await readingClearness(model, image, moved)) >= (await readingClearness(model, image, found))
    ? moved
    : null;
}

async function latticeOf(
  ctx: EngineContext,
  lineJudge: ModelSession | null,
  image: PixelImage,
  beads: BeadLattice,
  locateAgain: LocateAgain,
): Promise<GridGeometry> {
  const again = await locateAgain({ lines: beads });
  if (!isLattice(again)) return layBetweenBeads(ctx, lineJudge, image, beads);
  return ctx.setting('BEAD_ETOP') ? withTopRow(again, beads) : again;
}

function isSuspect({ setting, run }: EngineContext, found: Located): boolean {
  if (!isLattice(found)) return true;
  const isHealthy = setting('BEAD_HEALTH_SKIP') && pitchLead(run) >= setting('BEAD_HEALTH_MIN');
  return !isHealthy && Math.max(found.pitchX, found.pitchY) >= setting('BEAD_SUSPECT_PITCH');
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
