export type Axis = 'X' | 'Y';
export type PerAxis<Value> = Record<Axis, Value>;

export const other = (axis: Axis): Axis => (axis === 'X' ? 'Y' : 'X');

/** How to walk through a picture's pixels along an axis and across it, so that no stage is written twice. */
export interface Strides {
  size: number;
  step: number;
  acrossSize: number;
  acrossStep: number;
}

export const strides = (axis: Axis, w: number, h: number): Strides =>
  axis === 'X'
    ? { size: w, step: 1, acrossSize: h, acrossStep: w }
    : { size: h, step: w, acrossSize: w, acrossStep: 1 };

/** Grid lines lie at `phase` and at every `pitch` from there. */
export type AxisLattice = [pitch: number, phase: number];

/** The cells along one axis: cell i starts at `origin + i * pitch`. */
export interface AxisCells {
  pitch: number;
  origin: number;
  count: number;
}

export type Lattice = PerAxis<AxisCells>;

/** First and last cell, both included. */
export type Span = [first: number, last: number];

export const spanLength = ([first, last]: Readonly<Span>): number => last - first + 1;

export const allOf = ([first, last]: Readonly<Span>): number[] =>
  Array.from({ length: last - first + 1 }, (_, i) => first + i);

/** The part of a lattice that holds the chart's beads. */
export type Box = PerAxis<Span>;

/** One of a box's four edges: where a span begins (0) or ends (1). */
export interface Side {
  axis: Axis;
  end: 0 | 1;
}

export const TOP: Side = { axis: 'Y', end: 0 };
export const BOTTOM: Side = { axis: 'Y', end: 1 };
export const LEFT: Side = { axis: 'X', end: 0 };
export const RIGHT: Side = { axis: 'X', end: 1 };
export const SIDES = [TOP, BOTTOM, LEFT, RIGHT];

/** The step from a side towards the box's middle. */
export const inward = ({ end }: Side): number => (end === 0 ? 1 : -1);

export type Place = readonly [column: number, row: number];

/** A column (X) or row (Y) of cells, as far as a span of the other axis reaches. */
export interface CellLine {
  axis: Axis;
  line: number;
  across: Span;
}

export const lineIn = (box: Box, axis: Axis, line: number): CellLine => ({
  axis,
  line,
  across: box[other(axis)],
});

export const cellsOf = ({ axis, line, across }: CellLine): Place[] =>
  allOf(across).map((cell) => (axis === 'X' ? [line, cell] : [cell, line]));

/** One of a box's cells, which are counted row by row. */
export function placeIn({ X, Y }: Box, index: number): Place {
  const width = spanLength(X);
  return [X[0] + (index % width), Y[0] + Math.floor(index / width)];
}

export const copyBox = ({ X, Y }: Box): Box => ({ X: [...X], Y: [...Y] });

/** The smallest box that holds two others. */
export const boxAround = (one: Box, two: Box): Box => {
  const span = (axis: Axis): Span => [
    Math.min(one[axis][0], two[axis][0]),
    Math.max(one[axis][1], two[axis][1]),
  ];
  return { X: span('X'), Y: span('Y') };
};

export const isSameBox = (one: Box, two: Box): boolean =>
  SIDES.every(({ axis, end }) => one[axis][end] === two[axis][end]);
