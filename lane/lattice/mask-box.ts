import {
  type Axis,
  allOf,
  type Box,
  cellsOf,
  copyBox,
  inward,
  lineIn,
  type PerAxis,
  SIDES,
  type Span,
} from '../geometry/axis.ts';
import { mean } from '../math/numeric.ts';
import { GC, GR } from './features.ts';

/** Cells that the longest row and the longest column of a grid must have: those of an earring. */
const GRID_MIN = 5;
/** A weaker row or column still belongs to the grid beside it with this many. */
const MARGIN_MIN = 15;
/** The model is sure of rows and columns that it scores so far below 0. */
const SURELY_OUTSIDE = 2;
/** Rows and columns whose cells it scores so high on average always were the chart's. */
export const SURELY_INSIDE = 4;

export interface MaskBox {
  box: Box;
  /** How clearly each row and column is inside the grid or outside, as the model's score of the least clear one. */
  clearness: number;
  /** How surely each column and row is inside. */
  scores: PerAxis<Float32Array>;
  /** From the first to the last row and column that surely are inside; there may be none. */
  surest: Box;
  /** Rows and columns beyond it surely are outside. */
  furthest: Box;
}

/** The box of cells that a mask shows to be the chart's grid, or null. */
export function findMaskBox(mask: Float32Array): MaskBox | null {
  const box = boundaryFromMask(mask);
  if (!box) return null;
  const lines = scoreLines(mask);
  const clearness = Math.min(...lines.X.map(Math.abs), ...lines.Y.map(Math.abs));
  const furthest = copyBox(box);
  for (const side of SIDES) {
    const { axis, end } = side;
    while (lines[axis][furthest[axis][end] - inward(side)] > -SURELY_OUTSIDE)
      furthest[axis][end] -= inward(side);
  }
  return { box, clearness, scores: lines, surest: surestPart(mask, box), furthest };
}

function surestPart(mask: Float32Array, box: Box): Box {
  const isSure = (axis: Axis, line: number): boolean =>
    mean(cellsOf(lineIn(box, axis, line)).map(([x, y]) => mask[y * GC + x])) >= SURELY_INSIDE;
  const span = (axis: Axis): Span => endsOf(allOf(box[axis]).filter((line) => isSure(axis, line)));
  return { X: span('X'), Y: span('Y') };
}

/** The first and the last of some lines; a span of none reaches nowhere. */
const endsOf = (lines: readonly number[]): Span => [Math.min(...lines), Math.max(...lines)];

export const NOWHERE: Box = { X: endsOf([]), Y: endsOf([]) };

/** How surely each column and row is inside the grid. */
function scoreLines(mask: Float32Array): PerAxis<Float32Array> {
  const rows = new Float32Array(GR).fill(Number.NEGATIVE_INFINITY);
  const columns = new Float32Array(GC).fill(Number.NEGATIVE_INFINITY);
  for (const [i, score] of mask.entries()) {
    const [row, column] = [Math.floor(i / GC), i % GC];
    if (score > rows[row]) rows[row] = score;
    if (score > columns[column]) columns[column] = score;
  }
  return { X: columns, Y: rows };
}

/** The box of a mask on the boundary model's canvas, given as raw scores: above 0 means inside the grid. */
export function boundaryFromMask(mask: Float32Array): Box | null {
  const rows = new Int32Array(GR);
  const columns = new Int32Array(GC);
  for (let i = 0; i < mask.length; i++) {
    if (!(mask[i] > 0)) continue;
    rows[Math.floor(i / GC)]++;
    columns[i % GC]++;
  }
  if (Math.max(...rows) < GRID_MIN || Math.max(...columns) < GRID_MIN) return null;
  return { X: denseSpan(columns), Y: denseSpan(rows) };
}

/** From the first to the last strong line, and on over the weaker ones next to them. */
function denseSpan(cells: Int32Array): Span {
  const strong = 0.5 * Math.max(...cells);
  let first = cells.findIndex((count) => count > strong);
  let last = cells.findLastIndex((count) => count > strong);
  while (first > 0 && cells[first - 1] >= MARGIN_MIN) first--;
  while (last < cells.length - 1 && cells[last + 1] >= MARGIN_MIN) last++;
  return [first, last];
}
