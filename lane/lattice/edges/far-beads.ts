import { cropPlace } from '../../cells/crop.ts';
import { cellMedian, isOneColour, middleColour } from '../../cells/patch.ts';
import type { ModelSession } from '../../core/sessions.ts';
import {
  type Box,
  cellsOf,
  copyBox,
  inward,
  isSameBox,
  type Lattice,
  lineIn,
  SIDES,
} from '../../geometry/axis.ts';
import { geometryOf } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { isPlainCell } from '../borders.ts';
import { beadsAlong } from './printed-codes.ts';

/** Parts of one figure lie no further apart, in cells. */
const APART = 24;

/**
 * Lets a box out over empty cells to beads that lie apart from the rest of the figure. What stands beside a chart may look
 * like beads, too, but a key names each colour once.
 */
export async function growToFarBeads(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  box: Box,
): Promise<Box> {
  const loc = geometryOf(lattice);
  const grown = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    const outward = -inward(side);
    const isNear = (line: number) =>
      line >= 0 && line < lattice[axis].count && Math.abs(line - grown[axis][end]) <= APART;
    for (let line = grown[axis][end] + outward; isNear(line); line += outward) {
      const places = cellsOf(lineIn(grown, axis, line));
      const plain = places.filter((place) => isPlainCell(image, lattice, ...place));
      if (plain.length === places.length) continue;
      const paper = middleColour(plain.map((place) => cellMedian(cropPlace(image, loc, ...place))));
      const coded = await beadsAlong(model, image, loc, places);
      const beads = coded.filter(({ cell }) => !isOneColour(cellMedian(cell), paper));
      if (new Set(beads.map(({ code }) => code)).size === beads.length) break;
      grown[axis][end] = line;
    }
  }
  return isSameBox(grown, box) ? box : growToFarBeads(model, image, lattice, grown);
}
