import {
  type Axis,
  type Box,
  copyBox,
  inward,
  type Lattice,
  other,
  SIDES,
  type Side,
  type Span,
  strides,
} from '../../geometry/axis.ts';
import type { PixelImage } from '../../image/types.ts';
import { differenceFromBoth, median } from '../../math/numeric.ts';

/** A border is looked at beside the middle of each cell, away from those that cross it. */
const FROM = 0.2;
const TO = 0.8;
/** How far it may lie off its place, in pitches, and pixels from it at which the paper beside it is seen. */
const SLACK = 0.1;
const BESIDE = 3;
/** Between borders, too, a photographed screen's own pixels make lines. */
const BETWEEN = [0.3, 0.5, 0.7];
/** A border is so many times as strong as those, and as what noise makes, in levels of brightness. */
const CLEAR = 2;
const NOISE = 2;
/** Borders of one grid are as strong as each other, but for this share. */
const UNLIKE = 0.5;

/**
 * Whether a border ends a line of cells on its outer side, all along the box. Between empty cells of a photograph it is
 * often too faint to be seen cell by cell. Where lines cross those cells it is as strong as they are: a ruler's isn't.
 */
export function endsAtBorder(
  image: PixelImage,
  lattice: Lattice,
  box: Box,
  side: Side,
  line: number,
  isCrossed: boolean,
): boolean {
  const { axis, end } = side;
  const span = box[other(axis)];
  const strengthAt = (place: number) => strengthAlong(image, lattice, axis, place, span);
  const strength = strengthAt(line + end);
  // The picture may end with the grid.
  if (strength === null) return isCrossed;
  if (isCrossed && Math.abs(strength) >= UNLIKE * Math.abs(crossingStrength(image, lattice, box, axis, line)))
    return true;
  const others = BETWEEN.map((share) => Math.abs(strengthAt(line + end + share * inward(side)) ?? 0));
  return Math.abs(strength) >= CLEAR * (NOISE + Math.max(...others));
}

/** Gives back what a smaller box cut off on each side up to the outermost border: cell by cell, moiré may hide it. */
export function keepBordered(image: PixelImage, lattice: Lattice, whole: Box, smaller: Box): Box {
  const kept = copyBox(smaller);
  for (const side of SIDES) {
    const { axis, end } = side;
    let line = whole[axis][end];
    while (line !== smaller[axis][end] && !endsAtBorder(image, lattice, smaller, side, line, false))
      line += inward(side);
    kept[axis][end] = line;
  }
  return kept;
}

/** Whether lines cross a line of cells as clearly as the one before it: a ruler's are fainter or bolder than its grid's. */
export function isCrossedAlike(
  image: PixelImage,
  lattice: Lattice,
  box: Box,
  axis: Axis,
  line: number,
  before: number,
): boolean {
  const strength = crossingStrength(image, lattice, box, axis, line);
  const others = BETWEEN.map((share) => Math.abs(crossingStrength(image, lattice, box, axis, line, share)));
  return (
    Math.abs(strength) >= CLEAR * (NOISE + Math.max(...others)) &&
    strength / crossingStrength(image, lattice, box, axis, before) >= UNLIKE
  );
}

/** How much most of the borders between a line's cells stand out, or what lies so many cells beside them. */
function crossingStrength(
  image: PixelImage,
  lattice: Lattice,
  box: Box,
  axis: Axis,
  line: number,
  beside = 0,
): number {
  const [first, last] = box[other(axis)];
  const places = Array.from({ length: last - first + 2 }, (_, i) => first + i + beside);
  return median(places.map((place) => strengthAlong(image, lattice, other(axis), place, [line, line]) ?? 0));
}

/** How much a line across an axis stands out from both of its sides, as most cells along it show it. */
function strengthAlong(
  { rgb, w, h }: PixelImage,
  lattice: Lattice,
  axis: Axis,
  place: number,
  [first, last]: Span,
): number | null {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const { origin, pitch } = lattice[axis];
  const reach = Math.max(1, Math.round(SLACK * pitch)) + BESIDE;
  const start = Math.round(origin + place * pitch) - reach;
  if (start < 0 || start + 2 * reach >= size) return null;
  const across = lattice[other(axis)];
  const light = new Float32Array(2 * reach + 1);
  const strengths: number[] = [];
  for (let cell = first; cell <= last; cell++) {
    const from = Math.max(0, Math.round(across.origin + (cell + FROM) * across.pitch));
    const to = Math.min(acrossSize - 1, Math.round(across.origin + (cell + TO) * across.pitch));
    for (let i = 0; i < light.length; i++) {
      let sum = 0;
      // A photographed screen's green has hardly any of its coloured stripes.
      for (let at = from; at <= to; at++) sum += rgb[((start + i) * step + at * acrossStep) * 3 + 1];
      light[i] = sum / (to - from + 1);
    }
    strengths.push(furthestFromBoth(light));
  }
  return median(strengths);
}

/** How far any place lies above or below both of those beside it; an edge of paper or of a band does on one side only. */
function furthestFromBoth(light: Float32Array): number {
  let furthest = 0;
  for (let i = BESIDE; i < light.length - BESIDE; i++) {
    const distance = differenceFromBoth(light[i], light[i - BESIDE], light[i + BESIDE]);
    if (Math.abs(distance) > Math.abs(furthest)) furthest = distance;
  }
  return furthest;
}
