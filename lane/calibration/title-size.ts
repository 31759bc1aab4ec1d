import type { DeclaredSize } from '../core/run-state.ts';
import {
  type Axis,
  type AxisCells,
  type Box,
  cellsOf,
  inward,
  type Lattice,
  lineIn,
  other,
  SIDES,
  type Span,
  spanLength,
} from '../geometry/axis.ts';
import { cutOut, type GridGeometry, geometryOf, gridOf, type LineScores } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { isPlainCell, measureBorders } from '../lattice/borders.ts';
import { isEmptyLine } from '../lattice/edges/running-lines.ts';
import { brightnessOf, settleLattice } from '../lattice/settle.ts';
import { median, sum } from '../math/numeric.ts';

type Size = Pick<DeclaredSize, 'cols' | 'rows'>;

/** How many times as many columns and rows one size has as another. */
const growth = (from: Size, { cols, rows }: Size) => [cols / from.cols, rows / from.rows] as const;

/** A grid so many times as large or small in both directions isn't the one that a title means. */
const FURTHEST = 1.7;

/** The lattice with as many columns and rows as a title says, where they are printed; null when it has them. */
export function sizedAs(image: PixelImage, loc: GridGeometry, size: Size): GridGeometry | null {
  const { cols, rows } = size;
  if (cols === loc.cols && rows === loc.rows) return null;
  if (growth(loc, size).every((times) => Math.max(times, 1 / times) > FURTHEST)) return null;
  const { lineScores } = loc;
  if (lineScores) {
    const { X, Y } = gridOf(loc);
    return geometryOf({ X: likeliestSpan(X, cols, lineScores.X), Y: likeliestSpan(Y, rows, lineScores.Y) });
  }
  const own = withoutBareEnds(image, loc);
  const X = clearestSpan(image, own, 'X', cols);
  const Y = clearestSpan(image, own, 'Y', rows);
  return X && Y && geometryOf({ X, Y });
}

/** The lattice without its outer lines of bare paper: nothing tells on which side of a figure those belong. */
function withoutBareEnds(image: PixelImage, loc: GridGeometry): GridGeometry {
  const lattice = gridOf(loc);
  const box: Box = { X: [0, loc.cols - 1], Y: [0, loc.rows - 1] };
  const isBare = (axis: Axis, line: number) =>
    cellsOf(lineIn(box, axis, line)).every((place) => isPlainCell(image, lattice, ...place)) &&
    !isEmptyLine(image, lattice, lineIn(box, axis, line));
  for (const side of SIDES) {
    const span = box[side.axis];
    while (span[0] < span[1] && isBare(side.axis, span[side.end])) span[side.end] += inward(side);
  }
  return cutOut(lattice, box);
}

/** How far a grid's two directions may differ in how many cells were taken for one. */
const ALIKE = 0.15;

/** A lattice that took two by two cells for one, cut into those; null when the size in a title doesn't say so. */
export function withSingleCells(loc: GridGeometry, size: Size): GridGeometry | null {
  if (growth(loc, size).some((times) => Math.abs(times / 2 - 1) > ALIKE)) return null;
  const { cols, rows, pitchX, pitchY } = loc;
  return { ...loc, cols: 2 * cols, rows: 2 * rows, pitchX: pitchX / 2, pitchY: pitchY / 2 };
}

/** Cells that become squarer by less, as a share of their length, had no wrong pitch. */
const SQUARER = 0.05;

/**
 * The same part of a picture cut into as many cells as a title says, laid on what is printed there; null where that makes
 * them no squarer: then the lattice has the right pitch.
 */
export function dividedAs(image: PixelImage, loc: GridGeometry, { cols, rows }: Size): GridGeometry | null {
  const pitchX = (loc.pitchX * loc.cols) / cols;
  const pitchY = (loc.pitchY * loc.rows) / rows;
  const lengthened = (lattice: Pick<GridGeometry, 'pitchX' | 'pitchY'>) =>
    Math.max(lattice.pitchX, lattice.pitchY) / Math.min(lattice.pitchX, lattice.pitchY);
  if (lengthened({ pitchX, pitchY }) > lengthened(loc) - SQUARER) return null;
  return settleLattice(brightnessOf(image), { ...loc, cols, rows, pitchX, pitchY });
}

/** So many cells in a row as the boundary model holds most surely for the chart's, though it saw others end it. */
function likeliestSpan({ pitch, origin }: AxisCells, count: number, judged: LineScores): AxisCells {
  const scoreOf = (cell: number): number => {
    const line = Math.floor((origin + (cell + 0.5) * pitch - judged.origin) / judged.pitch);
    return judged.scores[line] ?? Number.NEGATIVE_INFINITY;
  };
  let best = 0;
  let most = Number.NEGATIVE_INFINITY;
  for (let first = -judged.scores.length; first < judged.scores.length; first++) {
    const score = sum(Array.from({ length: count }, (_, cell) => scoreOf(first + cell)));
    if (score > most) [best, most] = [first, score];
  }
  return { pitch, origin: origin + best * pitch, count };
}

/** Borders in levels of brightness: fainter ones may be noise, clearer ones tell no more. */
const FAINT = 3;
const CLEAR = 40;

/** So many cells in a row whose borders are printed most clearly, inside the lattice or around it. */
function clearestSpan(image: PixelImage, loc: GridGeometry, axis: Axis, count: number): AxisCells | null {
  const lattice = gridOf(loc);
  const { origin, pitch, count: now } = lattice[axis];
  if (count === now) return lattice[axis];
  const size = axis === 'X' ? image.w : image.h;
  const more = Math.max(0, count - now);
  const field: Span = [
    Math.max(-more, Math.ceil(-origin / pitch - 0.2)),
    Math.min(now + more, Math.floor((size - origin) / pitch + 0.2)) - 1,
  ];
  const cells = spanLength(field);
  if (cells < count) return null;
  const wide = { pitch, origin: origin + field[0] * pitch, count: cells };
  const clearness = clearnessOf(image, { ...lattice, [axis]: wide }, axis);
  // Beyond bare paper a key or other print begins.
  const start = Math.max(0, -field[0]);
  clearness.fill(0, 0, clearness.slice(0, start).lastIndexOf(0) + 1);
  const bare = clearness.indexOf(0, start + now);
  if (bare >= 0) clearness.fill(0, bare);
  let best = 0;
  let most = -1;
  // Where nothing shows a grid's empty cells its figure lies in their middle.
  const middle = (now - count) / 2 - field[0];
  const firsts = Array.from({ length: cells - count + 1 }, (_, first) => first);
  for (const first of firsts.sort((a, b) => Math.abs(a - middle) - Math.abs(b - middle))) {
    const clear = sum(clearness.slice(first, first + count));
    if (clear > most) [best, most] = [first, clear];
  }
  return { pitch, origin: wide.origin + best * pitch, count };
}

/** How clear the borders between the cells of each line are, which end with the grid; 0 where there are none. */
function clearnessOf(image: PixelImage, lattice: Lattice, axis: Axis): number[] {
  const across = other(axis);
  const borders = measureBorders(image, lattice, across);
  return Array.from({ length: lattice[axis].count }, (_, line) => {
    const all = Array.from({ length: lattice[across].count + 1 }, (_, border) => borders.at(border, line));
    // A title's letters stand in a few cells only, lines run through all.
    const usual = Math.min(CLEAR, median(all));
    return usual < FAINT ? 0 : usual;
  });
}
