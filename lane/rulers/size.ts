import type { ModelSession } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import type { AxisCells, PerAxis } from '../lattice/axis.ts';
import { geometryOf, gridOf } from '../lattice/geometry.ts';
import { findNumberedLines, type NumberedLine } from './lattice-numbers.ts';

/** Shares of a ruler's numbers that must be read for it to be believed alone, and when a second one agrees. */
const ALONE = 0.75;
const AGREEING = 0.4;
/** Or so many that nothing contradicts. */
const ENOUGH = 10;
const SMALLEST = 6;

/** A lattice as the rulers around it have it. */
export interface RulerSize {
  loc: GridGeometry;
  /** Along which axes they tell where it begins. */
  begins: PerAxis<boolean>;
  /** Along which axes they tell where it begins and ends. */
  tells: PerAxis<boolean>;
}

/**
 * Corrects which cells belong to the grid by the rulers around it: they say how many columns and rows there are, and
 * where the first one is. `loc` itself when nothing they say is against it, null when they say nothing or contradict each other.
 * In photographs, where a table may look like cells, they are looked for everywhere.
 */
export async function sizeByRulers(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  everywhere: boolean,
): Promise<RulerSize | null> {
  const lattice = gridOf(loc);
  const X = believed(await findNumberedLines(model, image, lattice, 'X', everywhere), lattice.X);
  const Y = believed(await findNumberedLines(model, image, lattice, 'Y', everywhere), lattice.Y);
  const spans = { X: spanOf(lattice.X, X, Y.rulers), Y: spanOf(lattice.Y, Y, X.rulers) };
  if (!spans.X || !spans.Y || Math.min(spans.X.count, spans.Y.count) < SMALLEST) return null;
  const tells = { X: X.cells !== null || isBetween(Y.rulers), Y: Y.cells !== null || isBetween(X.rulers) };
  const begins = { X: isBegun(spans.X, X, Y.rulers), Y: isBegun(spans.Y, Y, X.rulers) };
  const cut = ({ origin, pitch }: AxisCells, { first, count }: Cells): AxisCells => ({
    pitch,
    origin: origin + first * pitch,
    count,
  });
  const isAsFound = ({ first, count }: Cells, found: AxisCells) => first === 0 && count === found.count;
  if (isAsFound(spans.X, lattice.X) && isAsFound(spans.Y, lattice.Y))
    return begins.X || begins.Y ? { loc, begins, tells } : null;
  const counted = geometryOf({ X: cut(lattice.X, spans.X), Y: cut(lattice.Y, spans.Y) });
  return { loc: { ...counted, rocrFixed: true }, begins, tells };
}

type Cells = Pick<NumberedLine, 'first' | 'count'>;

interface Believed {
  /** What rulers count along their axis, where they tell its end. */
  cells: Cells | null;
  rulers: readonly NumberedLine[];
}

/** The rulers along an axis that are believed: two of them agree, or they are read well. */
function believed(lines: readonly NumberedLine[], found: AxisCells): Believed {
  const trusted = lines.filter((line) => isTrusted(line, found));
  const read = lines.filter((line) => line.ends && isRead(line, AGREEING));
  const agreesWith = (line: NumberedLine) => (other: NumberedLine) =>
    other.first === line.first && other.count === line.count;
  const twice = read.find((line) => read.filter(agreesWith(line)).length > 1);
  if (twice) return { cells: twice, rulers: [...new Set([...trusted, ...read.filter(agreesWith(twice))])] };
  const whole = trusted.filter(({ step }) => step === 1);
  if (whole.length === 1) return { cells: whole[0], rulers: trusted };
  return { cells: null, rulers: trusted.length ? trusted : lines.filter((line) => isRead(line, ALONE)) };
}

/**
 * Whether a ruler is read well enough to be believed alone. One whose end is hidden can only confirm the lattice; one that
 * numbers some cells only tells where it stands and begins.
 */
export const isTrusted = (line: NumberedLine, found: AxisCells): boolean =>
  line.step > 1
    ? isRead(line, AGREEING)
    : isRead(line, ALONE) && (line.ends || (line.first === 0 && line.count === found.count));

const isRead = ({ votes, count, step, undisputed }: NumberedLine, share: number): boolean =>
  votes >= share * (step > 1 ? 1 + count / step : count) || (undisputed && votes >= ENOUGH);

/** The cells of an axis as its own rulers have them and those across it, which stand right beside it; null when they disagree. */
function spanOf(
  found: AxisCells,
  { cells, rulers }: Believed,
  across: readonly NumberedLine[],
): Cells | null {
  const begun = cells ? rulers.filter(({ step }) => step > 1) : rulers;
  const span = cells ?? besideRulers(found, across, begun[0] ?? { first: 0, count: 0 });
  const isRight =
    across.every(({ line }) => line === span.first - 1 || line === span.first + span.count) &&
    begun.every(({ first, count }) => first === span.first && count <= span.count);
  return isRight ? span : null;
}

/** An axis whose own rulers don't tell where it ends still ends at those of the other one, and not before their last number. */
function besideRulers({ count }: AxisCells, across: readonly NumberedLine[], least: Cells): Cells {
  const lines = across.map(({ line }) => line);
  const before = lines.filter((line) => line < count / 2);
  const after = lines.filter((line) => line >= count / 2);
  const first = before.length ? Math.max(...before) + 1 : least.first;
  const end = after.length ? Math.min(...after) : Math.max(count, first + least.count);
  return { first, count: end - first };
}

/** Whether rulers tell where an axis begins: by their first number, or by standing before it. */
const isBegun = ({ first }: Cells, { cells, rulers }: Believed, across: readonly NumberedLine[]): boolean =>
  cells !== null || rulers.length > 0 || across.some(({ line }) => line === first - 1);

/** Whether rulers stand on both sides of the grid, since no two stand on the same one. */
const isBetween = (rulers: readonly NumberedLine[]): boolean => rulers.length > 1;
