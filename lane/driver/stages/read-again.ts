import { readingClearness } from '../../calibration/code-clearness.ts';
import type { EngineContext } from '../../core/context.ts';
import { doubledLattice } from '../../corrections/last-looks/half-pitch.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { Reading, Rerun } from '../reading.ts';
import type { RecognitionRun } from '../state.ts';

/**
 * Has the chart read again when its own codes say that the lattice is wrong: it cuts each bead into four, or its origin
 * was moved to where nothing fits. The second reading counts only when it is a chart.
 */
export async function readAgain(ctx: EngineContext, run: RecognitionRun, rerun: Rerun): Promise<void> {
  const { grid } = run;
  // What the first run read would be taken over.
  const { grid: _, ...marks } = run.marks;
  const { setting } = ctx;
  const doubled = marks.pitch2x ? null : doubledLattice(ctx, grid.codes, grid.loc, grid.rows);
  if (!doubled) return;
  const larger = (await hidesCodes(run, doubled))
    ? null
    : await tried(() => rerun(doubled, { ...marks, pitch2x: true }));
  if (larger?.answer.ok && isAsGood(run, larger.run)) {
    run.answer = { ...larger.answer, pitch2xFixed: true };
    return;
  }
  const isMoved = grid.loc.isMovedToCodes && !marks.keepsOrigin && setting('OYCALIB_VETO');
  if (!isMoved || !grid.bySpecialist || grid.disagreement <= setting('OYCALIB_VETO_D')) return;
  const unmoved = await tried(() => rerun(run.given, { ...marks, keepsOrigin: true }));
  if (unmoved?.answer.ok) run.answer = unmoved.answer;
}

const tried = (reading: () => Promise<Reading>): Promise<Reading | null> => reading().catch(() => null);

/** Patterns of small blocks look halved, too, but their codes can only be read in cells as they are. */
async function hidesCodes(
  { sessions, picture, grid }: RecognitionRun,
  doubled: GridGeometry,
): Promise<boolean> {
  const clearness = (loc: GridGeometry) => readingClearness(sessions.cell, picture, loc);
  return (await clearness({ ...grid.loc, rows: grid.rows })) > (await clearness(doubled));
}

const beadsOf = ({ grid }: RecognitionRun): number => grid.codes.filter(Boolean).length;
const keysOf = ({ legend }: RecognitionRun): number => Object.keys(legend.declared ?? {}).length;

/** Beads four times as large are a quarter as many, and have the same key. */
function isAsGood(own: RecognitionRun, other: RecognitionRun): boolean {
  const keys = keysOf(other);
  const isSameKey = keys >= Math.max(3, 0.7 * keysOf(own)) && keys <= keysOf(own) + 3;
  return isSameKey && beadsOf(other) >= Math.max(50, 0.25 * beadsOf(own));
}
