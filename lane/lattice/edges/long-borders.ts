import {
  type CellLine,
  inward,
  type Lattice,
  other,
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
 * Whether a border ends a line of cells on its outer side, all along it. Between empty cells of a photograph it is often too
 * faint to be seen cell by cell.
 */
export function endsAtBorder(
  image: PixelImage,
  lattice: Lattice,
  cells: CellLine,
  end: Side['end'],
): boolean {
  const { axis, line } = cells;
  const strengthAt = (place: number) => strengthAlong(image, lattice, { ...cells, line: place });
  const strength = strengthAt(line + end);
  if (strength === null) return false;
  const others = BETWEEN.map((share) => strengthAt(line + end + share * inward({ axis, end })) ?? 0);
  return isClear(strength, others);
}

/** Whether the border on a line's outer side is as strong as those that cross its cells: a ruler's isn't. */
export function endsAsCrossed(
  image: PixelImage,
  lattice: Lattice,
  cells: CellLine,
  end: Side['end'],
): boolean {
  const strength = strengthAlong(image, lattice, { ...cells, line: cells.line + end });
  // The picture may end with the grid.
  return (
    strength === null || Math.abs(strength) >= UNLIKE * Math.abs(crossingStrength(image, lattice, cells))
  );
}

/** Whether a border stands out from what else is seen between borders. */
const isClear = (strength: number, others: readonly number[]): boolean =>
  Math.abs(strength) >= CLEAR * (NOISE + Math.max(...others.map(Math.abs)));

/** Whether lines cross a line of cells as clearly as the one before it: a ruler's are fainter or bolder than its grid's. */
export function isCrossedAlike(
  image: PixelImage,
  lattice: Lattice,
  cells: CellLine,
  before: CellLine,
): boolean {
  const strength = crossingStrength(image, lattice, cells);
  const others = BETWEEN.map((share) => crossingStrength(image, lattice, cells, share));
  return isClear(strength, others) && strength / crossingStrength(image, lattice, before) >= UNLIKE;
}

/** How much most of the borders between a line's cells stand out, or what lies so many cells beside them. */
function crossingStrength(
  image: PixelImage,
  lattice: Lattice,
  { axis, line, across: [first, last] }: CellLine,
  beside = 0,
): number {
  const borders = Array.from({ length: last - first + 2 }, (_, i) => ({
    axis: other(axis),
    line: first + i + beside,
    across: [line, line] as Span,
  }));
  return median(borders.map((border) => strengthAlong(image, lattice, border) ?? 0));
}

/** How much what lies where a line of cells begins stands out from both of its sides, as most of them show it. */
function strengthAlong(
  { rgb, w, h }: PixelImage,
  lattice: Lattice,
  { axis, line, across: [first, last] }: CellLine,
): number | null {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const { origin, pitch } = lattice[axis];
  const reach = Math.max(1, Math.round(SLACK * pitch)) + BESIDE;
  const start = Math.round(origin + line * pitch) - reach;
  if (start < 0 || start + 2 * reach >= size) return null;
  const cells = lattice[other(axis)];
  const light = new Float32Array(2 * reach + 1);
  const strengths: number[] = [];
  for (let cell = first; cell <= last; cell++) {
    const from = Math.max(0, Math.round(cells.origin + (cell + FROM) * cells.pitch));
    const to = Math.min(acrossSize - 1, Math.round(cells.origin + (cell + TO) * cells.pitch));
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
