import { cropPlace } from '../../cells/crop.ts';
import { findSharedMark } from '../../cells/shared-mark.ts';
import {
  type Box,
  cellsOf,
  copyBox,
  inward,
  type Lattice,
  lineIn,
  type Place,
  SIDES,
  type Span,
} from '../../geometry/axis.ts';
import { geometryOf } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';

/** So much of a cell's sides may show the seam between two pegboards. */
const SEAM = 0.12;

/**
 * Lets a box out over empty cells that have no lines between them, but the same mark in the middle of each, or wherever
 * lines would cross.
 */
export function growOverMarks(image: PixelImage, lattice: Lattice, box: Box): Box {
  const loc = geometryOf(lattice);
  const inset = Math.max(2, Math.ceil(SEAM * Math.min(loc.pitchX, loc.pitchY)));
  const grown = copyBox(box);
  const areMarked = (places: readonly Place[]) =>
    findSharedMark(places.map((place) => cropPlace(image, loc, ...place, { inset }))) !== null;
  for (const side of SIDES) {
    const { axis, end } = side;
    const isMarked = (line: number) => {
      const cells = lineIn(grown, axis, line);
      const [first, last] = cells.across;
      const crossings = { axis, line: line + end - 0.5, across: [first + 0.5, last - 0.5] as Span };
      return areMarked(cellsOf(cells)) || areMarked(cellsOf(crossings));
    };
    let next = grown[axis][end] - inward(side);
    while (next >= 0 && next < lattice[axis].count && isMarked(next)) {
      grown[axis][end] = next;
      next -= inward(side);
    }
  }
  return grown;
}
