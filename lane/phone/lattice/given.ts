import { type GridGeometry, scaled } from '../../geometry/lattice.ts';
import type { PhoneRun } from '../state.ts';

/** The lattice that whoever started the run wants the chart read with, in pixels of the working picture. */
export function givenLattice({
  options,
  picture,
}: Pick<PhoneRun, 'options' | 'picture'>): GridGeometry | null {
  const given = options.geomOverride;
  if (!given || !(given.cols >= 6)) return null;
  const scale = given.imageW ? picture.w / given.imageW : 1;
  return {
    ...scaled(given, scale),
    cols: Math.trunc(given.cols),
    rows: Math.trunc(given.rows),
  };
}
