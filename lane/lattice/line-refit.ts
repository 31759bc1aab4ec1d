import { type EngineContext, trace } from '../core/context.ts';
import {
  type Axis,
  type AxisCells,
  type Box,
  type Lattice,
  other,
  type PerAxis,
  type Span,
  strides,
} from '../geometry/axis.ts';
import { fitLine, type Line } from '../math/fit.ts';
import { mean } from '../math/numeric.ts';
import type { AxisScan } from './scan.ts';

/** How far from its predicted place a printed line is looked for, in pixels and in pitches. */
const REACH = 4;
const REACH_IN_CELL = 0.15;
/** Mean change of brightness that a printed line must show. */
const STRENGTH_MIN = 12;
/** No pixel counts more than this: a few black strokes of printed codes are no line. */
const CHANGE_MAX = 25;

/** The pixels between the centres of a box's first and last cell. */
export type Band = [start: number, end: number];

export const bandOf = ({ pitch, origin }: AxisCells, [first, last]: Box[Axis]): Band => [
  origin + (first + 0.5) * pitch,
  origin + (last + 0.5) * pitch,
];

/**
 * Fits each axis to the grid lines printed inside the box. A pitch read from a profile is off by a little,
 * which adds up until the last cells are missed. Axes without clear lines stay as they are.
 */
export function refitToLines(
  ctx: EngineContext,
  scans: PerAxis<AxisScan>,
  lattice: Lattice,
  box: Box,
): Lattice {
  const refit = (axis: Axis): AxisCells => {
    const cells = lattice[axis];
    const fit = inkFit(scans[axis], axis, cells, box[axis], bandOf(lattice[other(axis)], box[other(axis)]));
    trace(ctx, 'LINEREFINE', () => `${axis} ${cells.pitch} -> ${fit ? fit[0] : 'unchanged'}`);
    if (!fit) return cells;
    return { ...cells, pitch: fit[0], origin: fit[1] };
  };
  return { X: refit('X'), Y: refit('Y') };
}

/** Pitch and origin by least squares over the box's inner lines; its outer ones may be a table's frame. */
function inkFit(
  scan: AxisScan,
  axis: Axis,
  { pitch, origin }: AxisCells,
  [first, last]: Span,
  band: Band,
): [pitch: number, origin: number] | null {
  if (last - first < 8) return null;
  const changeAt = changeFinder(scan, axis, band);
  const reach = Math.min(REACH, Math.round(REACH_IN_CELL * pitch));
  const lines: InkLine[] = [];
  for (let index = first + 1; index <= last; index++) {
    const line = lineNear(changeAt, Math.round(origin + index * pitch), reach);
    if (line.strength >= STRENGTH_MIN) lines.push({ index, ...line });
  }
  if (lines.length < (last - first) / 2) return null;

  const start = { slope: pitch, intercept: origin };
  const rough = fitLines(lines, lines.length) ?? start;
  const near = lines.filter((line) => Math.abs(distance(line, rough)) <= 1.2);
  const fit = fitLines(near, lines.length) ?? rough;
  if (fit.slope <= 4 || Math.abs(fit.slope - pitch) / pitch > 0.08) return null;
  const squares = lines.map((line) => distance(line, fit) ** 2).filter((square) => square <= 1.5 ** 2);
  if (squares.length < lines.length / 2 || Math.sqrt(mean(squares)) > 1.2) return null;
  return [fit.slope, fit.intercept];
}

interface InkLine {
  index: number;
  place: number;
  strength: number;
}

const distance = ({ place, index }: InkLine, { slope, intercept }: Line): number =>
  place - (intercept + slope * index);

/** Null when too few of `all` lines are left to be trusted. */
function fitLines(lines: InkLine[], all: number): Line | null {
  if (lines.length < Math.max(8, 0.4 * all)) return null;
  return fitLine(
    lines.map(({ index }) => index),
    lines.map(({ place }) => place),
    lines.map(({ strength }) => strength ** 2),
  );
}

/** The middle of the strongest line around `centre`. */
function lineNear(
  changeAt: (place: number) => number,
  centre: number,
  reach: number,
): Omit<InkLine, 'index'> {
  const start = centre - reach;
  const changes = Array.from({ length: 2 * reach + 3 }, (_, i) => changeAt(start - 1 + i));
  // A line has two flanks, and the weaker one counts: the stronger alone lies a pixel or two beside the line, and
  // where just the colour changes is no line.
  const strengths = changes.slice(2).map((change, i) => Math.min(change, changes[i]));
  const strength = Math.max(...strengths);
  let weight = 0;
  let middle = 0;
  strengths.forEach((value, i) => {
    const part = Math.max(0, value - 0.6 * strength);
    weight += part;
    middle += part * (start + i + 0.5);
  });
  return { place: middle / weight, strength };
}

/** The mean change of brightness at each place along an axis, on the scanned lines within a band. */
function changeFinder({ luma, w, h, lines }: AxisScan, axis: Axis, [start, end]: Band) {
  const { size, step, acrossStep } = strides(axis, w, h);
  const first = lines.findIndex((line) => line >= start);
  const last = lines.findLastIndex((line) => line <= end);
  return (place: number): number => {
    if (place < 1 || place >= size - 1) return 0;
    let sum = 0;
    for (let line = first; line <= last; line++) {
      const i = line * acrossStep + place * step;
      sum += Math.min(CHANGE_MAX, Math.abs(luma[i + step] - luma[i - step]));
    }
    return sum / (last - first + 1);
  };
}
