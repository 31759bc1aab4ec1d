import type { EngineContext } from '../../core/context.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { shuffled } from '../../math/shuffle.ts';
import { boxKey } from '../../text/crop-readers.ts';
import { isWritten } from '../cells/marks.ts';
import { type Cell, cellBox } from '../cells/print.ts';
import { readCells } from '../cells/read.ts';
import { cellCode } from '../codes.ts';
import type { PhoneRun } from '../state.ts';

/** Fewer codes than this prove nothing. */
const FEWEST = 8;

/** How many cells are read, and which of equally near ones. */
export interface EdgeSample {
  cells: number;
  seed: number;
}

/** How well a lattice explains the print along its edges. */
export interface EdgeScore {
  /** The share of printed cells that read as codes of the key. */
  share: number;
  /** How sure the text reader was of them on average. */
  conf: number;
}

/**
 * Reads the printed cells nearest to a lattice's edges: where it lies wrong they show lines, rulers or halves of two
 * codes. Codes just outside count against it, as it must have missed beads there.
 */
export async function scoreEdges(
  ctx: EngineContext,
  run: PhoneRun,
  lattice: GridGeometry,
  { cells, seed }: EdgeSample,
): Promise<EdgeScore> {
  const inside = outermostPrinted(run, lattice, { cells, seed });
  const outside = shuffled(frame(lattice, -1), seed)
    .filter((cell) => isWritten(run.picture, lattice, cell, run.mark))
    .slice(0, cells / 2);
  const reads = await readCells(ctx, run, lattice, [...inside, ...outside]);
  const isCode = reads.map(({ text }) => run.key.codes.has(cellCode(text) ?? ''));
  const hits = isCode.slice(0, inside.length).filter(Boolean).length;
  const missed = isCode.slice(inside.length).filter(Boolean).length;
  const confs = reads.slice(0, inside.length).reduce((sum, { conf }) => sum + conf, 0);
  return {
    share: hits / Math.max(FEWEST, inside.length + missed),
    conf: confs / Math.max(1, inside.length),
  };
}

/** Pale codes hardly stand out, yet the cell model has read them. */
function isRead({ picture, cellReads }: PhoneRun, lattice: GridGeometry, cell: Cell): boolean {
  const box = cellBox(picture, lattice, cell);
  return box !== null && Boolean(cellReads.cache.get(boxKey(box))?.text);
}

function outermostPrinted(run: PhoneRun, lattice: GridGeometry, { cells, seed }: EdgeSample): Cell[] {
  const found: Cell[] = [];
  const deepest = Math.ceil(Math.min(lattice.cols, lattice.rows) / 2);
  for (let depth = 0; depth < deepest && found.length < cells; depth++) {
    const printed = frame(lattice, depth).filter(
      (cell) => isRead(run, lattice, cell) || isWritten(run.picture, lattice, cell, run.mark),
    );
    found.push(...shuffled(printed, seed).slice(0, cells - found.length));
  }
  return found;
}

/** The cells that lie so many cells inside a lattice's edges; −1 are those around it. */
function frame({ cols, rows }: GridGeometry, depth: number): Cell[] {
  const [right, bottom] = [cols - 1 - depth, rows - 1 - depth];
  const cells: Cell[] = [];
  for (let row = depth; row <= bottom; row++) {
    const isEnd = row === depth || row === bottom;
    const step = isEnd ? 1 : Math.max(1, right - depth);
    for (let column = depth; column <= right; column += step) cells.push({ column, row });
  }
  return cells;
}
