import { type EngineContext, trace } from '../../core/context.ts';
import {
  type Axis,
  BOTTOM,
  type Box,
  copyBox,
  inward,
  type Lattice,
  LEFT,
  other,
  RIGHT,
  SIDES,
  type Side,
  TOP,
} from '../../geometry/axis.ts';
import { countFilled, type FillTest } from '../fill.ts';

/** Up to this many filled cells, a line counts as blank. */
export const BLANK_T = 1;
/** Filled cells that an edge must lose to a cut before it is taken for junk itself. */
const JUNK_T = 3;

/** A box whose edges are moved one after another; every move changes what later counts see. */
interface Edges {
  box: Box;
  lattice: Lattice;
  filled: FillTest;
  /** Where an edge stood before it was let out over thinly filled lines; past the lattice if it wasn't. */
  rescued: Box;
}

/** Filled cells of a line within the box, counted up to `enough`. */
const count = ({ box, filled }: Edges, axis: Axis, line: number, enough?: number): number =>
  countFilled(filled, axis, line, box[other(axis)], enough);

const exists = ({ lattice }: Edges, axis: Axis, line: number): boolean =>
  line >= 0 && line < lattice[axis].count;

/** Moves the edges of the boundary model's box to where beads begin, judged by the cells' colour. */
export function moveEdgesToBeads(
  ctx: EngineContext,
  maskBox: Box,
  lattice: Lattice,
  filled: FillTest,
): Pick<Edges, 'box' | 'rescued'> {
  const { setting } = ctx;
  const edges: Edges = {
    box: copyBox(maskBox),
    lattice,
    filled,
    rescued: { X: [-1, lattice.X.count], Y: [-1, lattice.Y.count] },
  };
  const log = (tag: string) => trace(ctx, tag, () => JSON.stringify(edges.box));
  trimThin(edges, setting('TRIM_T'));
  log('TRIM');
  for (let pass = 0; pass < 2; pass++) expandOverFilled(edges, setting('TRIM_T'));
  log('EXPAND');
  if (!setting('SPARSE_TOP_OFF')) {
    rescueSparse(edges, TOP);
    log('SPARSETOP');
  }
  if (!setting('SPARSE_SIDE_OFF')) {
    rescueSparse(edges, LEFT);
    log('SPARSELEFT');
    rescueSparse(edges, RIGHT, mayEndBeside(ctx, edges));
    log('SPARSERIGHT');
  }
  const uncut = copyBox(edges.box);
  for (const side of [BOTTOM, TOP, RIGHT, LEFT]) cutAtBlankBand(edges, side);
  log('BLANKTRIM');
  if (!setting('RETRIM_OFF')) {
    dropJunk(edges, uncut);
    log('RETRIM');
  }
  return edges;
}

function trimThin(edges: Edges, minimum: number): void {
  for (const side of SIDES) {
    const span = edges.box[side.axis];
    while (span[0] < span[1] && count(edges, side.axis, span[side.end], minimum) < minimum)
      span[side.end] += inward(side);
  }
}

function expandOverFilled(edges: Edges, minimum: number): void {
  for (const side of SIDES) {
    const { axis, end } = side;
    let next = edges.box[axis][end] - inward(side);
    while (exists(edges, axis, next) && count(edges, axis, next, minimum) >= minimum) {
      edges.box[axis][end] = next;
      next -= inward(side);
    }
  }
}

/**
 * Lets an edge out over thinly filled lines, such as the tip of a hat. They only count when blank lines
 * follow: a ruler or legend has none. At the sides, the picture's own edge does for the second of the two.
 */
function rescueSparse(edges: Edges, side: Side, mayEnd: (beyond: number) => boolean = () => false): void {
  const { axis, end } = side;
  const span = edges.box[axis];
  const outward = -inward(side);
  const before = span[end];
  const filledAt = (line: number) => (exists(edges, axis, line) ? count(edges, axis, line, 2) : 0);
  if (filledAt(before + outward) < (side === TOP ? 1 : 2)) return;
  while (filledAt(span[end] + outward) > 0) span[end] += outward;

  const blank = span[end] + outward;
  const beyond = blank + outward;
  const closed = exists(edges, axis, beyond) ? filledAt(beyond) === 0 : side !== TOP;
  if (exists(edges, axis, blank) && (closed || mayEnd(beyond))) edges.rescued[axis][end] = before;
  else span[end] = before;
}

/** For measurements only: lets the right edge end at one blank column, if what follows is no tall block. */
function mayEndBeside({ setting }: EngineContext, edges: Edges) {
  return (column: number): boolean => {
    const relax = setting('SPARSE_R_RELAX');
    if (!(relax >= 1)) return false;
    let [top, bottom] = edges.box.Y;
    const rows = bottom - top + 1;
    const isFilled = (row: number) => exists(edges, 'X', column) && edges.filled(column, row);
    while (top <= bottom && !isFilled(top)) top++;
    while (top <= bottom && !isFilled(bottom)) bottom--;
    return relax >= 2 || (bottom - top + 1) / rows < setting('SPARSE_R_T');
  };
}

/** Two blank lines in a row end the grid: what lies beyond them, a legend or a title, is cut off. */
function cutAtBlankBand(edges: Edges, side: Side): void {
  const { axis, end } = side;
  const span = edges.box[axis];
  const step = inward(side);
  const far = span[1 - end];
  const isBlank = (line: number) => count(edges, axis, line, BLANK_T + 1) <= BLANK_T;
  for (let line = span[end]; (far - line) * step >= 3; line += step) {
    if (!isBlank(line)) continue;
    const outer = line;
    while (line + step !== far && isBlank(line + step)) line += step;
    const isRescued = (edges.rescued[axis][end] - line) * step > 0;
    if (line !== outer && !isRescued) {
      span[end] = line + step;
      return;
    }
  }
}

/** Drops edges that looked filled only because of what was just cut off. */
function dropJunk(edges: Edges, uncut: Box): void {
  for (const side of SIDES) {
    const { axis, end } = side;
    const span = edges.box[axis];
    while (span[0] < span[1]) {
      const left = count(edges, axis, span[end]);
      const junk = countFilled(edges.filled, axis, span[end], uncut[other(axis)]) - left;
      if (junk < JUNK_T || left > 1) break;
      span[end] += inward(side);
    }
  }
}
