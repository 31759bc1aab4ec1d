import {
  type Axis,
  type AxisCells,
  type Box,
  type Lattice,
  other,
  type PerAxis,
  SIDES,
  type Span,
  spanLength,
} from '../../geometry/axis.ts';
import { type GridGeometry, gridOf } from '../../geometry/lattice.ts';
import { luma709 } from '../../image/luma.ts';
import type { PixelImage } from '../../image/types.ts';
import { quantile } from '../../math/numeric.ts';
import { type Borders, isPlainCell, measureBorders } from '../borders.ts';
import { GC, GR } from '../features.ts';

/** A border fainter than this is none, however quiet the picture. */
const FAINTEST = 5;
/** A cell belongs to a grid when it has this share of its four borders. */
const LINED = 0.7;
/** A grid's cells have nearly all of them. */
const GRID = 0.85;
/** Down a cell's side its line is seen where no code stands beside it. */
const BESIDE_PRINT = 0.15;
/** Fewer cells a side are no grid. */
const SMALLEST = 5;
/** Empty cells that tell whether a grid's lines run on between them. */
const ENOUGH_PLAIN = 12;

interface LinedGrid {
  columns: Borders;
  rows: Borders;
  /** From this strength on a border is printed. */
  least: number;
  /** Whether nothing is printed in a cell. */
  isPlain(column: number, row: number): boolean;
}

/**
 * The part of a box whose cells have printed borders all around: what stands beside a grid, such as a caption, a list
 * or a second picture, has none. Null when the lines aren't clear enough to cut anything off, and for charts without
 * lines. It never reaches further than the box.
 */
export function findLinedBox(image: PixelImage, lattice: Lattice, box: Box): Box | null {
  const grid = measureGrid(image, lattice, box);
  const shares = cellShares(lattice, grid);
  const core = densestBox(lattice, shares);
  if (!core) return null;
  const span = (axis: Axis): Span =>
    growWithin(box[axis], core[axis], (line) => lineShare(grid, core, axis, line));
  const lined: Box = { X: span('X'), Y: span('Y') };
  if (SIDES.some(({ axis }) => spanLength(lined[axis]) < SMALLEST)) return null;
  const isClear = meanShare(lattice, shares, core) >= GRID && clearness(grid, core) >= 1.3;
  const isGrid = isClear && (hasInnerLines(grid, lined) ?? endsAtOnce(grid, core, lined, box));
  return isGrid && !vanishOnPaper(image, lattice, grid, lined, box) ? lined : null;
}

/** Lines are as bright as paper when they come so near to it between beads that are darker than both. */
const AS_BRIGHT = 12;

/** Whether a grid's lines can't be seen on the paper around its beads, so that there may be empty cells. */
function vanishOnPaper(
  image: PixelImage,
  { X, Y }: Lattice,
  { isPlain }: LinedGrid,
  lined: Box,
  box: Box,
): boolean {
  const light = (x: number, y: number) =>
    luma709(image.rgb, 3 * (Math.round(y) * image.w + Math.min(image.w - 1, Math.round(x))));
  const paper: number[] = [];
  const lines: number[] = [];
  let darker = 0;
  for (const [column, row] of cellsIn(box)) {
    const [x, y] = [X.origin + column * X.pitch, Y.origin + (row + BESIDE_PRINT) * Y.pitch];
    const isInside = (axis: Axis, line: number) => line >= lined[axis][0] && line <= lined[axis][1];
    if (!isInside('X', column) || !isInside('Y', row)) {
      if (isPlain(column, row)) paper.push(light(x + X.pitch / 2, y));
      continue;
    }
    if (column === lined.X[0]) continue;
    const beads = Math.max(light(x - 0.2 * X.pitch, y), light(x + 0.2 * X.pitch, y));
    const line = Math.max(light(x - 1, y), light(x, y), light(x + 1, y));
    if (line > beads + FAINTEST) lines.push(line);
    else darker++;
  }
  return paper.length > 0 && lines.length > darker && quantile(lines, 0.9) > quantile(paper, 0.5) - AS_BRIGHT;
}

/** Cuts a lattice larger than the boundary model's canvas to the part around its grid; null when the grid is larger. */
export function fitCanvas(image: PixelImage, lattice: Lattice): Lattice | null {
  const most: PerAxis<number> = { X: GC, Y: GR };
  if (lattice.X.count <= GC && lattice.Y.count <= GR) return lattice;
  const everything: Box = { X: [0, lattice.X.count - 1], Y: [0, lattice.Y.count - 1] };
  const core = densestBox(lattice, cellShares(lattice, measureGrid(image, lattice, everything)));
  if (!core) return null;
  const around = (axis: Axis): AxisCells | null => {
    const { pitch, origin, count } = lattice[axis];
    const [first, last] = core[axis];
    const spare = most[axis] - (last - first + 1);
    if (spare < 0) return null;
    const start = Math.max(0, Math.min(first - Math.floor(spare / 2), count - most[axis]));
    return { pitch, origin: origin + start * pitch, count: Math.min(count, most[axis]) };
  };
  const [X, Y] = [around('X'), around('Y')];
  return X && Y && { X, Y };
}

/** So close to a cut the model may stop too early: at a gap between two figures, or where it sees too little of one. */
const NEAR_CUT = 16;

/** Whether a box ends only where its lattice was cut off, so that the grid may well go on. */
export const isCutOff = (whole: Lattice, part: Lattice, box: Box): boolean =>
  SIDES.some(({ axis, end }) => {
    const start = Math.round((part[axis].origin - whole[axis].origin) / whole[axis].pitch);
    const edge = box[axis][end];
    return end === 0
      ? start > 0 && edge < NEAR_CUT
      : start + part[axis].count < whole[axis].count && edge >= part[axis].count - NEAR_CUT;
  });

function* cellsIn({ X, Y }: Box): Generator<[column: number, row: number]> {
  for (let row = Y[0]; row <= Y[1]; row++) {
    for (let column = X[0]; column <= X[1]; column++) yield [column, row];
  }
}

/** A printed border is told from noise by what the same measure finds in the middle of cells without print. */
function measureGrid(image: PixelImage, lattice: Lattice, box: Box): LinedGrid {
  const columns = measureBorders(image, lattice, 'X');
  const rows = measureBorders(image, lattice, 'Y');
  const middles = measureBorders(image, lattice, 'X', 0.5);
  const seen: number[] = [];
  const noise: number[] = [];
  const plain = new Uint8Array(lattice.X.count * lattice.Y.count);
  for (const [column, row] of cellsIn(box)) {
    seen.push(columns.at(column, row), rows.at(row, column));
    if (!isPlainCell(image, lattice, column, row)) continue;
    plain[row * lattice.X.count + column] = 1;
    noise.push(middles.at(column, row));
  }
  const typical = quantile(seen, 0.3);
  const quiet = noise.length >= ENOUGH_PLAIN ? 2.5 * quantile(noise, 0.5) : Number.POSITIVE_INFINITY;
  return {
    columns,
    rows,
    least: Math.max(FAINTEST, Math.min(0.5 * typical, quiet)),
    isPlain: (column, row) => plain[row * lattice.X.count + column] > 0,
  };
}

/** Which share of its borders a cell has. */
function shareOf({ columns, rows, least }: LinedGrid, column: number, row: number): number {
  const borders = [
    columns.at(column, row),
    columns.at(column + 1, row),
    rows.at(row, column),
    rows.at(row + 1, column),
  ];
  return borders.filter((strength) => strength >= least).length / 4;
}

function cellShares({ X, Y }: Lattice, grid: LinedGrid): Float32Array {
  return Float32Array.from({ length: X.count * Y.count }, (_, i) =>
    shareOf(grid, i % X.count, Math.floor(i / X.count)),
  );
}

/** The rectangle with the most cells that are lined, less those that aren't. */
function densestBox({ X, Y }: Lattice, shares: Float32Array): Box | null {
  let box: Box | null = null;
  let most = 0;
  const sums = new Float64Array(X.count);
  for (let top = 0; top < Y.count; top++) {
    sums.fill(0);
    for (let bottom = top; bottom < Y.count; bottom++) {
      let run = 0;
      let start = 0;
      for (let column = 0; column < X.count; column++) {
        sums[column] += shares[bottom * X.count + column] - LINED;
        if (run <= 0) [run, start] = [0, column];
        run += sums[column];
        if (run > most) [most, box] = [run, { X: [start, column], Y: [top, bottom] }];
      }
    }
  }
  return box;
}

/** The mean share of borders along a column or row, as far as the core reaches. */
function lineShare(grid: LinedGrid, core: Box, axis: Axis, line: number): number {
  const [from, to] = core[other(axis)];
  let sum = 0;
  for (let at = from; at <= to; at++) sum += axis === 'X' ? shareOf(grid, line, at) : shareOf(grid, at, line);
  return sum / (to - from + 1);
}

/** From the core back towards the box, over lines that continue the grid; never beyond the box, nor as far as others. */
function growWithin([first, last]: Span, [from, to]: Span, share: (line: number) => number): Span {
  let start = from;
  let end = to;
  while (start > first && share(start - 1) >= LINED) start--;
  while (end < last && share(end + 1) >= LINED) end++;
  start = Math.max(start, first);
  end = Math.min(end, last);
  // The core reaches over unlined paper to a key of which the box holds nothing.
  while (start < end && share(start) < LINED) start++;
  while (end > start && share(end) < LINED) end--;
  return [start, end];
}

function meanShare({ X }: Lattice, shares: Float32Array, core: Box): number {
  const inside = [...cellsIn(core)].map(([column, row]) => shares[row * X.count + column]);
  return inside.reduce((a, b) => a + b, 0) / inside.length;
}

/** How far even the core's faint borders stand above what counts as one. */
function clearness({ columns, rows, least }: LinedGrid, core: Box): number {
  const strengths = [...cellsIn(core)].flatMap(([column, row]) => [
    columns.at(column, row),
    rows.at(row, column),
  ]);
  return quantile(strengths, 0.2) / least;
}

/** Whether a lattice's empty cells have lines between them; null when there are too few to tell. */
export function hasLinedPaper(image: PixelImage, loc: GridGeometry): boolean | null {
  const box: Box = { X: [0, loc.cols - 1], Y: [0, loc.rows - 1] };
  return hasInnerLines(measureGrid(image, gridOf(loc), box), box);
}

/** Whether lines run on between neighbours without print; null when there are too few to tell. */
function hasInnerLines(grid: LinedGrid, box: Box): boolean | null {
  // The cells of a single column only meet above and below.
  const axis: Axis = box.X[0] < box.X[1] ? 'X' : 'Y';
  const borders = axis === 'X' ? grid.columns : grid.rows;
  let pairs = 0;
  let lined = 0;
  for (let across = box[other(axis)][0]; across <= box[other(axis)][1]; across++) {
    let wasPlain = false;
    for (let line = box[axis][0]; line <= box[axis][1]; line++) {
      const plain = axis === 'X' ? grid.isPlain(line, across) : grid.isPlain(across, line);
      if (plain && wasPlain) {
        pairs++;
        lined += Number(borders.at(line, across) >= grid.least);
      }
      wasPlain = plain;
    }
  }
  return pairs < ENOUGH_PLAIN ? null : lined >= 0.5 * pairs;
}

/** A full picture has no empty cells: there the lines must end at once wherever something is cut off. */
function endsAtOnce(grid: LinedGrid, core: Box, lined: Box, box: Box): boolean {
  return SIDES.every(({ axis, end }) => {
    const edge = lined[axis][end];
    if (edge === box[axis][end]) return true;
    const beyond = end === 0 ? edge - 1 : edge + 1;
    return lineShare(grid, core, axis, edge) - lineShare(grid, core, axis, beyond) >= 0.25;
  });
}
