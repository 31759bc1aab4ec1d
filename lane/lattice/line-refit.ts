import { type EngineContext, trace } from '../core/context.ts';
import { fitLine, type Line } from '../math/fit.ts';
import { mean } from '../math/numeric.ts';
import {
  type Axis,
  type AxisCells,
  type Box,
  type Lattice,
  type LumaImage,
  other,
  type Span,
  strides,
} from './axis.ts';

/** How far from its predicted place a printed line is looked for, in pixels and in pitches. */
const REACH = 4;
const REACH_IN_CELL = 0.25;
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
export function refitToLines(ctx: EngineContext, image: LumaImage, lattice: Lattice, box: Box): Lattice {
  const refit = (axis: Axis): AxisCells => {
    const cells = lattice[axis];
    const fit = inkFit(image, axis, cells, box[axis], bandOf(lattice[other(axis)], box[other(axis)]));
    trace(ctx, 'LINEREFINE', () => `${axis} ${cells.pitch} -> ${fit ? fit[0] : 'unchanged'}`);
    if (!fit) return cells;
    return { ...cells, pitch: fit[0], origin: fit[1] };
  };
  return { X: refit('X'), Y: refit('Y') };
}

/** Pitch and origin by least squares over the box's inner lines; its outer ones may be a table's frame. */
function inkFit(
  image: LumaImage,
  axis: Axis,
  { pitch, origin }: AxisCells,
  [first, last]: Span,
  band: Band,
): [pitch: number, origin: number] | null {
  if (last - first < 8) return null;
  const reach = Math.min(REACH, Math.round(REACH_IN_CELL * pitch));
  const lines: InkLine[] = [];
  for (let index = first + 1; index <= last; index++) {
    const line = lineNear(image, axis, Math.round(origin + index * pitch), reach, band);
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

/** The printed line near `centre`, by how much brightness changes on both of its flanks, on average. */
function lineNear(
  { luma, w, h }: LumaImage,
  axis: Axis,
  centre: number,
  reach: number,
  band: Band,
): Omit<InkLine, 'index'> {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const first = Math.max(1, centre - reach);
  const last = Math.min(size - 2, centre + reach);
  const start = Math.max(1, Math.trunc(band[0]));
  const end = Math.min(acrossSize - 1, Math.trunc(band[1]));
  // All places in one walk along the line: their pixels lie side by side.
  const changes = new Float64Array(Math.max(3, last - first + 1));
  for (let across = start; across < end; across += 2) {
    for (let place = first; place <= last; place++) {
      const pixel = place * step + across * acrossStep;
      changes[place - first] += Math.min(CHANGE_MAX, Math.abs(luma[pixel + step] - luma[pixel - step]));
    }
  }
  // A line has two flanks. The stronger one alone would shift the lattice by a pixel or two.
  const lines = changes.map((_, i) => Math.min(changes[i - 1] ?? 0, changes[i + 1] ?? 0));
  const strongest = Math.max(...lines);
  let weight = 0;
  let middle = 0;
  lines.forEach((strength, i) => {
    const part = Math.max(0, strength - 0.6 * strongest);
    weight += part;
    middle += part * (first + i + 0.5);
  });
  return { place: middle / weight, strength: strongest / Math.ceil((end - start) / 2) };
}
