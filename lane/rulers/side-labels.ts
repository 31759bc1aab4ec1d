import type { OcrRead } from '../core/sessions.ts';
import type { Axis } from '../geometry/axis.ts';
import { type GridGeometry, gridOf } from '../geometry/lattice.ts';
import type { PixelBox } from '../image/pixel-box.ts';

/** Whether printed numbers confirm a lattice on top, bottom, left and right; empty when nobody could look. */
export type SideChecks = readonly boolean[];

interface Label {
  number: number;
  box: PixelBox;
}

type Read = (boxes: readonly PixelBox[]) => Promise<readonly (OcrRead | undefined)[]>;

const SURE = 0.5;
const MOST_DENSE = 24;
const DENSE_SHARE = 0.88;

/**
 * Reads a few of the numbers that a chart prints beside its outer cells, and tells on which sides they are those of this
 * lattice. With `sides`, results of a first look, those sides are read more densely and the others not at all.
 */
export async function confirmGridRulers(
  grid: (GridGeometry & { valid?: boolean }) | null,
  width: number,
  height: number,
  read: Read,
  { sides }: { sides?: SideChecks } = {},
): Promise<SideChecks> {
  if (!grid?.valid || !hasRoomForLabels(grid, width, height)) return [];
  const edges = labelsOf(grid, width, height, sides);
  const boxes = edges.flatMap((labels) => labels.map(({ box }) => box));
  const reads = await read(boxes);
  if (reads.length !== boxes.length) return [];
  let at = 0;
  return edges.map((labels) => {
    const matches = labels.map(({ number }) => matchesLabel(reads[at++], number));
    const right = matches.filter(Boolean).length;
    if (!matches.at(-1)) return false;
    return sides ? matches[0] && right >= DENSE_SHARE * matches.length : right >= matches.length - 1;
  });
}

function hasRoomForLabels(grid: GridGeometry, width: number, height: number): boolean {
  const { originX, originY, pitchX, pitchY, cols, rows } = grid;
  const isSize = (count: number) => count >= 8 && count <= 160;
  if (!isSize(cols) || !isSize(rows) || !(pitchX > 0 && pitchY > 0)) return false;
  if (Math.abs(pitchX - pitchY) > 0.08 * Math.min(pitchX, pitchY)) return false;
  const [marginX, marginY] = [0.95 * pitchX, 0.95 * pitchY];
  return (
    originX >= marginX &&
    originY >= marginY &&
    originX + cols * pitchX + marginX <= width &&
    originY + rows * pitchY + marginY <= height
  );
}

/** The labels on top, bottom, left and right, their boxes half a cell outside the lattice. */
function labelsOf(grid: GridGeometry, width: number, height: number, sides?: SideChecks): Label[][] {
  const { originX, originY, pitchX, pitchY, cols, rows } = grid;
  const boxAround = (x: number, y: number): PixelBox => {
    const within = (value: number, size: number) => Math.max(0, Math.min(size - 1, Math.round(value)));
    return {
      x0: within(x - 0.46 * pitchX, width),
      y0: within(y - 0.46 * pitchY, height),
      x1: within(x + 0.46 * pitchX, width),
      y1: within(y + 0.46 * pitchY, height),
    };
  };
  const above = (row: number) => (i: number) =>
    boxAround(originX + (i + 0.5) * pitchX, originY + row * pitchY);
  const beside = (column: number) => (i: number) =>
    boxAround(originX + column * pitchX, originY + (i + 0.5) * pitchY);
  const edges = [
    { count: cols, boxAt: above(-0.5) },
    { count: cols, boxAt: above(rows + 0.5) },
    { count: rows, boxAt: beside(-0.5) },
    { count: rows, boxAt: beside(cols + 0.5) },
  ];
  return edges.map(({ count, boxAt }, side) => {
    const places = sides ? (sides[side] ? densePlaces(count) : []) : sparsePlaces(count);
    return places.map((i) => ({ number: i + 1, box: boxAt(i) }));
  });
}

const sparsePlaces = (n: number): number[] => [
  ...new Set([0, 1, ...[1, 2, 3, 4].map((f) => Math.round((f * (n - 1)) / 5)), n - 2, n - 1]),
];

function densePlaces(n: number): number[] {
  const m = Math.min(n, MOST_DENSE);
  return [...new Set(Array.from({ length: m }, (_, i) => Math.round((i * (n - 1)) / (m - 1))))];
}

function matchesLabel(read: OcrRead | undefined, number: number): boolean {
  if (!read || !(read.conf >= SURE)) return false;
  const digits = read.text.trim().replace(/[OQD]/gi, '0').replace(/[IL]/gi, '1');
  return /^\d{1,3}$/.test(digits) && Number(digits) === number;
}

const SIDES: Record<Axis, readonly [number, number]> = { X: [0, 1], Y: [2, 3] };

const isConfirmedTwice = (checks: SideChecks, axis: Axis): boolean =>
  SIDES[axis].every((side) => checks[side]);

/** Whether a lattice from printed numbers has the lines of another one, from end to end. */
export function rulerGeometryAgrees(
  ruler: GridGeometry | null | undefined,
  line: GridGeometry,
  checks: SideChecks,
): boolean {
  if (!ruler || ruler.cols !== line.cols || ruler.rows !== line.rows) return false;
  return (['X', 'Y'] as const).every((axis) => {
    const [numbers, lines] = [gridOf(ruler)[axis], gridOf(line)[axis]];
    const start = numbers.origin - lines.origin;
    const end = start + lines.count * (numbers.pitch - lines.pitch);
    const tolerance = isConfirmedTwice(checks, axis) ? 0.12 : 0.15;
    return Math.max(Math.abs(start), Math.abs(end)) <= tolerance * lines.pitch;
  });
}

/** The same, and along an axis that isn't confirmed on both sides nearly all numbers must have been read. */
export function lineRulerFitAgrees(
  ruler: (GridGeometry & { coverageX?: number; coverageY?: number }) | null | undefined,
  line: GridGeometry,
  checks: SideChecks,
): boolean {
  if (!ruler || !rulerGeometryAgrees(ruler, line, checks)) return false;
  const coverage = { X: ruler.coverageX ?? 0, Y: ruler.coverageY ?? 0 };
  return (['X', 'Y'] as const).every((axis) => isConfirmedTwice(checks, axis) || coverage[axis] >= 0.9);
}
