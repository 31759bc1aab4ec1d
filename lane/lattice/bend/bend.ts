import { type Axis, other } from '../../geometry/axis.ts';
import { type GridGeometry, gridOf } from '../../geometry/lattice.ts';
import type { Move, PixelImage } from '../../image/types.ts';
import { followLines, type Shifts } from './follow-lines.ts';

/** Less, in pitches, isn't worth the sharpness that redrawing costs. */
const LEAST = 0.09;
/** Each axis' shift depends on the place along the other one, which is shifted, too: so many rounds settle both. */
const ROUNDS = 3;

/** Where each point of a bent sheet, laid flat, lies in its picture; null when its lines run straight. */
export function measureBend(image: PixelImage, loc: GridGeometry): Move | null {
  const { originX, originY, pitchX, pitchY } = loc;
  const cells = gridOf(loc);
  const follow = (axis: Axis, crossing: Shifts | null): Shifts | null =>
    followLines(image, cells[axis], cells[other(axis)], axis, crossing);
  const roughly = follow('X', null);
  const Y = roughly && follow('Y', roughly);
  if (!Y || Math.max(roughly.most, Y.most) < LEAST) return null;
  const X = follow('X', Y);
  if (!X || Math.max(X.most, Y.most) < LEAST) return null;
  return (x, y) => {
    const [column, row] = [(x - originX) / pitchX, (y - originY) / pitchY];
    let [u, v] = [column, row];
    for (let round = 0; round < ROUNDS; round++) {
      [u, v] = [column + X.at(column, v), row + Y.at(row, u)];
    }
    return [originX + u * pitchX, originY + v * pitchY];
  };
}
