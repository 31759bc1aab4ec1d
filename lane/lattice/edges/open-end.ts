import { cropPlace } from '../../cells/crop.ts';
import { cellMedian, isOneColour } from '../../cells/patch.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { type Axis, type Box, cellsOf, inward, lineIn, type Place, SIDES } from '../../geometry/axis.ts';
import { type GridGeometry, geometryOf, gridOf } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { isPlainCell } from '../borders.ts';
import { codeShare } from './printed-codes.ts';
import { isEmptyLine } from './running-lines.ts';

/**
 * Whether both ends of an axis lie on the grid as far as can be seen: there are beads with codes, or lines between empty
 * cells. Else as many cells a little to one side might be the grid's.
 */
export async function endsOnGrid(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  axis: Axis,
): Promise<boolean> {
  const lattice = gridOf(loc);
  const box: Box = { X: [0, loc.cols - 1], Y: [0, loc.rows - 1] };
  for (const line of box[axis]) {
    if (isEmptyLine(image, lattice, lineIn(box, axis, line))) continue;
    const printed = cellsOf(lineIn(box, axis, line))
      .filter((place) => !isPlainCell(image, lattice, ...place))
      .map((place) => cropPlace(image, loc, ...place));
    if (!printed.length || !(await codeShare(model, printed))) return false;
  }
  return true;
}

/** A lattice of the right size, moved by one cell where the grid's empty cells run on beyond one end, but not to the other. */
export async function movedOntoGrid(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<GridGeometry> {
  const box: Box = { X: [0, loc.cols - 1], Y: [0, loc.rows - 1] };
  for (const side of SIDES) {
    const { axis, end } = side;
    const lattice = gridOf(loc);
    const { origin, pitch } = lattice[axis];
    const next = { ...lattice, [axis]: { ...lattice[axis], origin: origin - inward(side) * pitch } };
    if (!isEmptyLine(image, next, lineIn(box, axis, box[axis][end]))) continue;
    const moved = { ...loc, ...geometryOf(next) };
    if (!(await endsOnGrid(model, image, loc, axis)) && (await endsOnGrid(model, image, moved, axis)))
      return moved;
  }
  return loc;
}

/** Whether a lattice ends amid bare paper on some side: without lines nobody can tell empty cells from the page there. */
export function endsOnBarePaper(image: PixelImage, loc: GridGeometry): boolean {
  const lattice = gridOf(loc);
  const box: Box = { X: [0, loc.cols - 1], Y: [0, loc.rows - 1] };
  const isPlain = (place: Place) => isPlainCell(image, lattice, ...place);
  const colourOf = (place: Place) => cellMedian(cropPlace(image, loc, ...place));
  return SIDES.some((side) => {
    const { axis, end } = side;
    const last = box[axis][end];
    const next = last - inward(side);
    const { origin, pitch } = lattice[axis];
    const size = axis === 'X' ? image.w : image.h;
    if (origin + next * pitch < 0 || origin + (next + 1) * pitch > size) return false;
    const beyond = cellsOf(lineIn(box, axis, next));
    const goesOn = (place: Place, i: number) =>
      isPlain(place) && isPlain(beyond[i]) && isOneColour(colourOf(place), colourOf(beyond[i]));
    return (
      cellsOf(lineIn(box, axis, last)).every(goesOn) && !isEmptyLine(image, lattice, lineIn(box, axis, last))
    );
  });
}
