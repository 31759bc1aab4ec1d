import type { DeclaredSize } from '../core/run-state.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import { type Axis, type AxisCells, other, type Span } from '../lattice/axis.ts';
import { measureBorders } from '../lattice/borders.ts';
import { geometryOf, gridOf } from '../lattice/geometry.ts';

/** A grid further off than this isn't the one that the title means, or its cells were cut in two. */
const FURTHEST = 1.7;

/** The lattice with as many columns and rows as a title says, where they are printed; null when it has them. */
export function sizedAs(
  image: PixelImage,
  loc: GridGeometry,
  { cols, rows }: Pick<DeclaredSize, 'cols' | 'rows'>,
): GridGeometry | null {
  if (cols === loc.cols && rows === loc.rows) return null;
  const isFar = (a: number, b: number) => Math.max(a, b) > FURTHEST * Math.min(a, b);
  if (isFar(cols, loc.cols) || isFar(rows, loc.rows)) return null;
  const X = clearestSpan(image, loc, 'X', cols);
  const Y = clearestSpan(image, loc, 'Y', rows);
  return X && Y && geometryOf({ X, Y });
}

/** So many cells in a row whose borders are printed most clearly, inside the lattice or around it. */
function clearestSpan(image: PixelImage, loc: GridGeometry, axis: Axis, count: number): AxisCells | null {
  const lattice = gridOf(loc);
  const { origin, pitch, count: now } = lattice[axis];
  if (count === now) return lattice[axis];
  const size = axis === 'X' ? image.w : image.h;
  const more = Math.max(0, count - now);
  const field: Span = [
    Math.max(-more, Math.ceil(-origin / pitch - 0.2)),
    Math.min(now + more, Math.floor((size - origin) / pitch + 0.2)) - 1,
  ];
  const cells = field[1] - field[0] + 1;
  if (cells < count) return null;
  const wide = { pitch, origin: origin + field[0] * pitch, count: cells };
  const across = other(axis);
  const grid = { ...lattice, [axis]: wide };
  // The borders between the cells of a line, which end with the grid.
  const borders = measureBorders(image, grid, across);
  const clearness = Array.from({ length: cells }, (_, line) => {
    let sum = 0;
    for (let border = 0; border <= grid[across].count; border++)
      sum += Math.min(40, borders.at(border, line));
    return sum;
  });
  let best = 0;
  let most = -1;
  for (let first = 0; first + count <= cells; first++) {
    const sum = clearness.slice(first, first + count).reduce((a, b) => a + b, 0);
    if (sum > most) [best, most] = [first, sum];
  }
  return { pitch, origin: wide.origin + best * pitch, count };
}
