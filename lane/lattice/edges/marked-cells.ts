import { cropPlace } from '../../cells/crop.ts';
import { findSharedMark } from '../../cells/shared-mark.ts';
import type { PixelImage } from '../../image/types.ts';
import { type Box, cellsOf, copyBox, inward, type Lattice, other, SIDES } from '../axis.ts';
import { geometryOf } from '../geometry.ts';

/** Lets a box out over empty cells that have no lines between them, but the same mark in the middle of each. */
export function growOverMarks(image: PixelImage, lattice: Lattice, box: Box): Box {
  const loc = geometryOf(lattice);
  const grown = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    const isMarked = (line: number) => {
      const places = cellsOf(axis, line, grown[other(axis)]);
      return findSharedMark(places.map((place) => cropPlace(image, loc, ...place))) !== null;
    };
    let next = grown[axis][end] - inward(side);
    while (next >= 0 && next < lattice[axis].count && isMarked(next)) {
      grown[axis][end] = next;
      next -= inward(side);
    }
  }
  return grown;
}
