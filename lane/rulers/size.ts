import type { ModelSession } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import type { Axis, AxisCells, PerAxis } from '../lattice/axis.ts';
import { geometryOf, gridOf } from '../lattice/geometry.ts';
import { findNumberedLines, type NumberedLine } from './lattice-numbers.ts';

/** Shares of a ruler's numbers that must be read for it to be believed alone, and when a second one agrees. */
const ALONE = 0.75;
/** Rulers that number every fifth cell stay below: their last number isn't the last cell's. */
const AGREEING = 0.4;
/** Or so many that nothing contradicts. */
const ENOUGH = 10;
const SMALLEST = 6;

/** A lattice as the rulers around it have it, and along which axes they tell where it begins and ends. */
export interface RulerSize {
  loc: GridGeometry;
  tells: PerAxis<boolean>;
}

/**
 * Corrects which cells belong to the grid by the rulers around it: they say how many columns and rows there are, and
 * where the first one is. `loc` itself when they agree with it, null when they say too little or contradict each other. In photographs,
 * where a table may look like cells, they are looked for everywhere.
 */
export async function sizeByRulers(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  everywhere: boolean,
): Promise<RulerSize | null> {
  const lattice = gridOf(loc);
  const lines: PerAxis<NumberedLine[]> = {
    X: await findNumberedLines(model, image, lattice, 'X', everywhere),
    Y: await findNumberedLines(model, image, lattice, 'Y', everywhere),
  };
  const X = believed(lines.X, lattice.X);
  const Y = believed(lines.Y, lattice.Y);
  const spans = {
    X: X.cells ?? besideRulers(lattice.X, Y.rulers),
    Y: Y.cells ?? besideRulers(lattice.Y, X.rulers),
  };
  if (!frames(spans.X, Y.rulers) || !frames(spans.Y, X.rulers)) return null;
  const cut = (axis: Axis): AxisCells => {
    const { origin, pitch } = lattice[axis];
    const { first, count } = spans[axis];
    return { pitch, origin: origin + first * pitch, count };
  };
  if (Math.min(spans.X.count, spans.Y.count) < SMALLEST) return null;
  const isNew = (axis: Axis) => spans[axis].first !== 0 || spans[axis].count !== lattice[axis].count;
  if (isNew('X') || isNew('Y')) {
    const tells = { X: X.cells !== null || isBetween(Y.rulers), Y: Y.cells !== null || isBetween(X.rulers) };
    return { loc: { ...geometryOf({ X: cut('X'), Y: cut('Y') }), rocrFixed: true }, tells };
  }
  return X.cells && Y.cells && { loc, tells: { X: true, Y: true } };
}

type Cells = Pick<NumberedLine, 'first' | 'count'>;

/** Whether a ruler is read well enough to be believed alone. One whose end is hidden can only confirm the lattice. */
export const isTrusted = (line: NumberedLine, found: AxisCells) =>
  isRead(line, ALONE) && (line.ends || (line.first === 0 && line.count === found.count));

const isRead = ({ votes, count, undisputed }: NumberedLine, share: number): boolean =>
  votes >= share * count || (undisputed && votes >= ENOUGH);

/** The cells that rulers count, where two of them agree or the only one is read well, and all rulers that are believed. */
function believed(
  lines: readonly NumberedLine[],
  found: AxisCells,
): { cells: Cells | null; rulers: readonly NumberedLine[] } {
  const trusted = lines.filter((line) => isTrusted(line, found));
  const read = lines.filter((line) => line.ends && isRead(line, AGREEING));
  const agreesWith = (line: NumberedLine) => (other: NumberedLine) =>
    other.first === line.first && other.count === line.count;
  const twice = read.find((line) => read.filter(agreesWith(line)).length > 1);
  if (twice) return { cells: twice, rulers: [...new Set([...trusted, ...read.filter(agreesWith(twice))])] };
  return { cells: trusted.length === 1 ? trusted[0] : null, rulers: trusted };
}

/** An axis without rulers of its own still ends at those of the other one. */
function besideRulers({ count }: AxisCells, rulers: readonly NumberedLine[]): Cells {
  const lines = rulers.map(({ line }) => line);
  const before = lines.filter((line) => line < count / 2);
  const after = lines.filter((line) => line >= count / 2);
  const first = before.length ? Math.max(...before) + 1 : 0;
  const end = after.length ? Math.min(...after) : count;
  return { first, count: end - first };
}

/** Whether rulers stand on both sides of the grid, since no two stand on the same one. */
const isBetween = (rulers: readonly NumberedLine[]): boolean => rulers.length > 1;

/** Whether every well-read ruler stands right beside the grid: others belong to another chart on the page. */
const frames = ({ first, count }: Cells, rulers: readonly NumberedLine[]): boolean =>
  rulers.every(({ line }) => line === first - 1 || line === first + count);
