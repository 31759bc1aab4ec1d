import type { EngineContext } from '../../lane/core/context.ts';
import type { ModelSessions } from '../../lane/core/sessions.ts';
import { type GridGeometry, isLattice } from '../../lane/geometry/lattice.ts';
import { locate } from '../../lane/lattice/locate.ts';
import { searchedPicture } from '../charts/searched-picture.ts';
import type { Chart } from '../charts/truth.ts';

/** A lattice further off than this, in cells, cuts codes. */
const SLIP = 0.25;
/** What the boundary model can judge. */
const SMALLEST = 16;
const LARGEST = 158;

export interface LatticeFigures {
  charts: number;
  /** Every cell where it is, none too many and none missing. */
  exact: number;
  /** At most one column and one row too many or missing. */
  near: number;
}

/** How far each side of the grid was missed, in cells. */
const slips = (found: GridGeometry, truth: GridGeometry): number[] => [
  (found.originX - truth.originX) / truth.pitchX,
  (found.originY - truth.originY) / truth.pitchY,
  (found.originX + found.cols * found.pitchX - truth.originX) / truth.pitchX - truth.cols,
  (found.originY + found.rows * found.pitchY - truth.originY) / truth.pitchY - truth.rows,
];

/** Null for a chart that has too few or too many cells to be found at all. */
export async function measureLattice(
  ctx: EngineContext,
  models: ModelSessions,
  chart: Chart,
): Promise<LatticeFigures | null> {
  const { w, h } = chart.picture;
  const { lattice } = chart.truth;
  const across = Math.max(w / lattice.pitchX, h / lattice.pitchY);
  if (Math.min(lattice.cols, lattice.rows) < SMALLEST || across > LARGEST) return null;
  const found = await locate(ctx, models, chart.picture, { soft: searchedPicture(chart) });
  if (!isLattice(found)) return { charts: 1, exact: 0, near: 0 };
  const slip = Math.max(...slips(found, lattice).map(Math.abs));
  const counted = found.cols === lattice.cols && found.rows === lattice.rows;
  return { charts: 1, exact: Number(counted && slip < SLIP), near: Number(slip < 1 + SLIP) };
}
