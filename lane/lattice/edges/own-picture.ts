import { cropPlace } from '../../cells/crop.ts';
import { samplePrinted } from '../../cells/sample.ts';
import type { ModelSession } from '../../core/sessions.ts';
import {
  type Box,
  copyBox,
  inward,
  type Lattice,
  other,
  type Place,
  placeIn,
  SIDES,
  type Side,
  type Span,
  spanLength,
  strides,
} from '../../geometry/axis.ts';
import { geometryOf } from '../../geometry/lattice.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { quantile } from '../../math/numeric.ts';
import { findCodes } from './printed-codes.ts';

/** Two plain colours differ by more, even those of a saved picture. */
const OTHER_COLOUR = 6;
/** An edge is found by the pixels close to it; on both sides of a line the colours are the same so many cells away. */
const CLOSE = 2;
const BESIDE = 0.2;
/** By chance a few places look alike on both sides of an edge. */
const WHOLE = 0.95;
/** An edge so near to a grid's line, in cells, may be that of beads: then there must be more print beyond it. */
const AT_LINE = 0.12;
const LINES = 3;
const PRINTED = 24;
/** Of a chart's printed cells more are read, of what stands around it fewer. */
const FOREIGN = 0.15;
/** Where fewer can be read in the middle of a chart, too, those beyond an edge tell nothing. */
const LEGIBLE = 0.5;
/** At either end so many of the codes may lie elsewhere. */
const STRAY = 0.05;

/**
 * Cuts a box to the picture that its chart is on, where an app or a page shows more around it: at an edge that runs all
 * along the box, and beyond which no codes can be read.
 */
export async function cutToPicture(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  box: Box,
): Promise<Box> {
  const look = (part: Box) => lookAt(model, image, lattice, part);
  const seen = await look(box);
  const coded = codedPart(seen);
  if (!coded || !isLegible(seen, coded)) return box;
  const cut = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    for (const edge of edgesAlong(image, lattice, { ...coded, [axis]: cut[axis] }, side)) {
      const last = await lastWithin(edge, side, cut, { seen, look });
      if (last === null) continue;
      cut[axis][end] = last;
      break;
    }
  }
  return SIDES.every(({ axis }) => cut[axis][0] < cut[axis][1]) ? cut : box;
}

/** What was read in some of a picture's printed cells, and how to look at a part of them more closely. */
interface Sight {
  seen: readonly PrintedCell[];
  look(part: Box): Promise<PrintedCell[]>;
}

/** The outermost line of a chart's cells if its picture ends at an edge; null where the chart goes on beyond that. */
async function lastWithin(edge: number, side: Side, box: Box, sight: Sight): Promise<number | null> {
  const { axis, end } = side;
  const border = Math.round(edge);
  if (Math.abs(edge - border) <= AT_LINE) {
    const last = border - end;
    if (Math.abs(box[axis][end] - last) < LINES) return null;
    const foreign = await foreignBeyond(last, side, box, sight);
    return foreign && foreign.length >= PRINTED ? last : null;
  }
  const crossed = Math.floor(edge);
  if (!(await foreignBeyond(crossed, side, box, sight))) return null;
  // A chart that its picture cuts off ends with parts of beads.
  const holdsBeads = !isForeign(await sight.look({ ...box, [axis]: [crossed, crossed] }));
  return holdsBeads ? crossed : crossed + inward(side);
}

/** The printed cells between a line and the box's edge; null where they hold codes. */
async function foreignBeyond(
  line: number,
  { axis, end }: Side,
  box: Box,
  { seen, look }: Sight,
): Promise<PrintedCell[] | null> {
  const beyond: Span = end ? [line + 1, box[axis][1]] : [box[axis][0], line - 1];
  // Few places deserve a closer look.
  if (!isForeign(seen.filter(({ place }) => isWithin(beyond, place[axis === 'X' ? 0 : 1])))) return null;
  const printed = await look({ ...box, [axis]: beyond });
  return isForeign(printed) ? printed : null;
}

const isWithin = ([first, last]: Span, line: number): boolean => line >= first && line <= last;

interface PrintedCell {
  place: Place;
  isCoded: boolean;
}

const isForeign = (cells: readonly PrintedCell[]): boolean =>
  cells.filter(({ isCoded }) => isCoded).length <= FOREIGN * cells.length;

/** The part of a box in which nearly all codes were read; null where there are none. */
function codedPart(seen: readonly PrintedCell[]): Box | null {
  const places = seen.filter(({ isCoded }) => isCoded).map(({ place }) => place);
  if (!places.length) return null;
  const span = (at: 0 | 1): Span => {
    const lines = places.map((place) => place[at]);
    return [Math.ceil(quantile(lines, STRAY)), Math.floor(quantile(lines, 1 - STRAY))];
  };
  return { X: span(0), Y: span(1) };
}

function isLegible(seen: readonly PrintedCell[], { X, Y }: Box): boolean {
  const inside = seen.filter(({ place: [column, row] }) => isWithin(X, column) && isWithin(Y, row));
  return inside.filter(({ isCoded }) => isCoded).length >= LEGIBLE * inside.length;
}

/** Some of a box's printed cells. */
async function lookAt(
  model: ModelSession,
  image: PixelImage,
  lattice: Lattice,
  box: Box,
): Promise<PrintedCell[]> {
  const loc = geometryOf(lattice);
  const [width, height] = [spanLength(box.X), spanLength(box.Y)];
  if (width < 1 || height < 1) return [];
  const places = new Map<CellPatch, Place>();
  const printed = samplePrinted(width, height, (i) => {
    const place = placeIn(box, i);
    const cell = cropPlace(image, loc, ...place);
    places.set(cell, place);
    return cell;
  });
  const { codes } = await findCodes(model, printed);
  const coded = new Set(codes.map(({ cell }) => cell));
  return [...places]
    .filter(([cell]) => printed.includes(cell))
    .map(([cell, place]) => ({ place, isCoded: coded.has(cell) }));
}

/** Where edges run all along one of a box's sides, counted in cells, the innermost first. */
function edgesAlong({ rgb, w, h }: PixelImage, lattice: Lattice, box: Box, { axis, end }: Side): number[] {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const { pitch, origin } = lattice[axis];
  const across = lattice[other(axis)];
  const [first, last] = box[other(axis)];
  const from = Math.max(0, Math.round(across.origin + first * across.pitch));
  const to = Math.min(acrossSize - 1, Math.round(across.origin + (last + 1) * across.pitch));
  const apart = Math.max(2, Math.round(AT_LINE * across.pitch));
  const most = (1 - WHOLE) * ((to - from) / apart);
  const isEdge = (at: number, near: number): boolean => {
    if (at < near || at >= size - near) return false;
    let alike = 0;
    for (let beside = from; beside <= to && alike <= most; beside += apart) {
      const one = 3 * ((at - near) * step + beside * acrossStep);
      const two = one + 6 * near * step;
      const distance = Math.hypot(
        rgb[one] - rgb[two],
        rgb[one + 1] - rgb[two + 1],
        rgb[one + 2] - rgb[two + 2],
      );
      if (distance < OTHER_COLOUR) alike++;
    }
    return alike <= most;
  };
  const outward = end ? 1 : -1;
  const [inner, outer] = [1 - end, end].map((edge) => Math.round(origin + (box[axis][edge] + edge) * pitch));
  const edges: number[] = [];
  let run = 0;
  for (let at = inner; (outer - at) * outward >= 0; at += outward) {
    if (isEdge(at, CLOSE)) run++;
    else if (run) {
      const middle = at - (outward * (run + 1)) / 2;
      if (isEdge(Math.round(middle), Math.round(BESIDE * pitch))) edges.push((middle + 0.5 - origin) / pitch);
      run = 0;
    }
  }
  return edges;
}
