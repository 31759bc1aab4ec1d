import { type Axis, other } from '../../geometry/axis.ts';
import { type GridGeometry, gridOf } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { mean } from '../../math/numeric.ts';
import { measureBorders } from '../borders.ts';
import { hasLinedPaper } from './lined-box.ts';

/** A lattice's borders are so many times as clear as what lies in the middle of its cells. */
const CLEARER = 1.3;

/** Whether a lattice surely lies on its chart's lines, or between its beads: then only codes may stand beside the middle. */
export const liesOnLines = (image: PixelImage, loc: GridGeometry): boolean =>
  hasLinedPaper(image, loc) === true ||
  (liesBetweenBeads(image, loc, 'X') && liesBetweenBeads(image, loc, 'Y'));

/** Where cells were halved, only every second border is clear. */
function liesBetweenBeads(image: PixelImage, loc: GridGeometry, axis: Axis): boolean {
  const lattice = gridOf(loc);
  const lines = Array.from({ length: lattice[axis].count - 1 }, (_, i) => i + 1);
  const cells = [...Array(lattice[other(axis)].count).keys()];
  const clearness = (shift: number) => {
    const { at } = measureBorders(image, lattice, axis, shift);
    const strengths = lines.map((line) => mean(cells.map((cell) => at(line, cell))));
    return [0, 1].map((first) => mean(strengths.filter((_, i) => i % 2 === first)));
  };
  return Math.min(...clearness(0)) >= CLEARER * Math.max(...clearness(0.5));
}
