import { cropPlace } from '../../cells/crop.ts';
import { cellMedian, middleColour } from '../../cells/patch.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import {
  type Axis,
  type Box,
  cellsOf,
  type Lattice,
  lineIn,
  other,
  type Place,
  SIDES,
  type Side,
  type Span,
  strides,
} from '../../geometry/axis.ts';
import { geometryOf } from '../../geometry/lattice.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { mean, quantile } from '../../math/numeric.ts';
import { isPlainCell } from '../borders.ts';

/** Two plain colours differ by more, even those of a saved picture. */
const SAME = 4;
/** A grid's ground ends with its cells, but for this share of one. */
const AT_CELLS = 0.15;
/** Empty cells differ by less from each other, as levels of brightness, but for a few with a watermark. */
const UNLIKE = 6;
const FEW = 0.1;
/** Pixels beyond the ground's end at which the page is looked for: saving with loss leaves traces of an edge. */
const BESIDE_EDGE = [3, 6];
/** Pixels on each side of the picture's own edge that may show something else. */
const INSET = 1;
/** Of a ground's edge no less than half is tinted, also where its blocks are in turn. */
const TINTED = 0.7;

/**
 * Lets a box out to where a grid's own ground ends. Empty cells are often drawn lighter than the page around them, also
 * where their lines can't be seen; what ends with whole cells on all four sides is no card that a chart lies on.
 */
export function growOverGround(image: PixelImage, lattice: Lattice, box: Box): Box {
  const page = pageColour(image, lattice, box);
  if (page === null) return box;
  const ends = SIDES.map((side) => groundBeyond(image, lattice, box, side, page));
  if (!ends.every((cells) => cells !== null && Math.abs(cells - Math.round(cells)) <= AT_CELLS)) return box;
  const [top, bottom, left, right] = ends.map((cells) => Math.round(cells ?? 0));
  const grown: Box = { X: [box.X[0] - left, box.X[1] + right], Y: [box.Y[0] - top, box.Y[1] + bottom] };
  const fits = ({ axis }: Side) => grown[axis][0] >= 0 && grown[axis][1] < lattice[axis].count;
  const isOwn =
    SIDES.every(fits) &&
    isAllAlike(image, lattice, box, grown) &&
    (!showsPage(image, lattice, box, page) || goesOnInside(image, lattice, box, grown, page));
  return isOwn ? grown : box;
}

const outerCells = (box: Box): Place[] =>
  SIDES.flatMap(({ axis, end }) => cellsOf(lineIn(box, axis, box[axis][end])));

/** Whether a box's outer cells show the page: then the ground beside them is that of rulers, whose numbers may be tiny. */
function showsPage(image: PixelImage, lattice: Lattice, box: Box, page: Rgb): boolean {
  const outer = outerCells(box);
  const isPage = (place: Place) => {
    const colour = plainColour(image, lattice, place);
    return colour !== null && isSame(colour, page);
  };
  return outer.filter(isPage).length > FEW * outer.length;
}

/** Beads may have the colour of the page or the ground, but they have a code, too. */
const plainColour = (image: PixelImage, lattice: Lattice, place: Place): Rgb | null =>
  isPlainCell(image, lattice, ...place) ? cellMedian(cropPlace(image, geometryOf(lattice), ...place)) : null;

/** Whether the ground beside a box is seen in it, too, as where blocks of five or ten cells are tinted in turn. */
function goesOnInside(image: PixelImage, lattice: Lattice, box: Box, grown: Box, page: Rgb): boolean {
  const tintsOf = (places: readonly Place[]) =>
    places.flatMap((place) => {
      const colour = plainColour(image, lattice, place);
      return colour && !isSame(colour, page) ? [colour] : [];
    });
  const beside = tintsOf(outerCells(grown));
  if (!beside.length) return false;
  const tint = middleColour(beside);
  const outer = outerCells(box);
  return tintsOf(outer).filter((colour) => isSame(colour, tint)).length > FEW * outer.length;
}

/** Whether the cells between two boxes look alike, but for their colour: a ruler's hold numbers. */
function isAllAlike(image: PixelImage, lattice: Lattice, inner: Box, outer: Box): boolean {
  const loc = geometryOf(lattice);
  const patch = ([column, row]: Place) =>
    cropPlace(image, loc, column, row, { size: 8, inset: Math.ceil(0.15 * loc.pitchX) });
  return SIDES.every(({ axis, end }) => {
    const first = end ? inner[axis][1] + 1 : outer[axis][0];
    const last = end ? outer[axis][1] : inner[axis][0] - 1;
    for (let line = first; line <= last; line++) {
      const cells = cellsOf(lineIn(outer, axis, line)).map(patch);
      const unlike = cells.filter((cell, i) => i > 0 && difference(cell, cells[i - 1]) > UNLIKE);
      if (unlike.length > FEW * cells.length) return false;
    }
    return true;
  });
}

function difference(one: CellPatch, other: CellPatch): number {
  const [colour, next] = [cellMedian(one), cellMedian(other)];
  return mean([...one].map((value, i) => Math.abs(value - colour[i % 3] - other[i] + next[i % 3])));
}

const colourAt = ({ rgb, w }: PixelImage, x: number, y: number): Rgb => {
  const i = 3 * (y * w + x);
  return [rgb[i], rgb[i + 1], rgb[i + 2]];
};

const isSame = (one: Rgb, other: Rgb): boolean => colourDistance(one, other) <= SAME;

const pixelsOf = ({ pitch, origin }: Lattice[Axis], [first, last]: Span, size: number): Span => [
  Math.max(0, Math.round(origin + first * pitch)),
  Math.min(size - 1, Math.round(origin + (last + 1) * pitch)),
];

/** The colour that most of the picture's two upright edges show beside the box; null when there is no such one. */
function pageColour(image: PixelImage, lattice: Lattice, box: Box): Rgb | null {
  const [top, bottom] = pixelsOf(lattice.Y, box.Y, image.h);
  const seen: Rgb[] = [];
  for (let y = top; y <= bottom; y += 4) {
    for (const x of [INSET, image.w - 1 - INSET]) seen.push(colourAt(image, x, y));
  }
  const page = middleColour(seen);
  return seen.filter((colour) => isSame(colour, page)).length > seen.length / 2 ? page : null;
}

/** How many cells beyond a side of the box the page begins; null when it doesn't. */
function groundBeyond(
  image: PixelImage,
  lattice: Lattice,
  box: Box,
  { axis, end }: Side,
  page: Rgb,
): number | null {
  const { size, acrossSize } = strides(axis, image.w, image.h);
  const { pitch, origin } = lattice[axis];
  const edge = origin + (box[axis][end] + end) * pitch;
  const outward = end ? 1 : -1;
  const [from, to] = pixelsOf(lattice[other(axis)], box[other(axis)], acrossSize);
  const step = Math.max(2, Math.round(0.15 * pitch));
  const fromPage = (place: number): number => {
    const distances: number[] = [];
    for (let at = from; at <= to; at += step) {
      const colour = axis === 'X' ? colourAt(image, place, at) : colourAt(image, at, place);
      distances.push(colourDistance(colour, page));
    }
    return quantile(distances, TINTED);
  };
  let place = Math.round(edge + outward * 0.3 * pitch);
  if (place < 0 || place >= size) return null;
  const ground = fromPage(place);
  if (ground <= SAME) return 0;
  while (place >= 0 && place < size && fromPage(place) > ground / 2) place += outward;
  const isPage = BESIDE_EDGE.some((beside) => {
    const beyond = place + beside * outward;
    return beyond >= 0 && beyond < size && fromPage(beyond) <= SAME;
  });
  if (!isPage) return null;
  return ((place + (end ? 0 : 1) - edge) * outward) / pitch;
}
