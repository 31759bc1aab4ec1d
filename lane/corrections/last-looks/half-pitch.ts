import type { CellCodes } from '../../cells/cell-codes.ts';
import { normCode } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';

const SMALLEST = 8;
const FEWEST_PAIRS = 200;

/**
 * The lattice with twice the pitch, when codes say that each bead was cut into four cells: then neighbours are alike far
 * more often inside such a pair than across two. Null otherwise.
 */
export function doubledLattice(
  { setting }: EngineContext,
  codes: CellCodes,
  loc: GridGeometry,
  rows: number,
): GridGeometry | null {
  const { cols, originX, originY, pitchX, pitchY } = loc;
  if (!setting('LEG_PITCH2X') || Math.min(rows, cols) < SMALLEST) return null;
  const keys = codes.slice(0, rows * cols).map((code) => code && normCode(code));
  const across = pairing(
    keys,
    (i) => (i % cols) + 1 < cols,
    (i) => i % cols,
    1,
  );
  const down = pairing(
    keys,
    (i) => i + cols < keys.length,
    (i) => Math.floor(i / cols),
    cols,
  );
  const least = setting('LEG_PITCH2X_TH');
  const isHalved =
    Math.min(Math.abs(across.lean), Math.abs(down.lean)) >= least && across.lean * down.lean > 0;
  if (!isHalved || Math.min(across.pairs, down.pairs) <= FEWEST_PAIRS) return null;
  // Beads begin at the second cell when it is the odd ones that are like the next.
  const first = across.lean > 0 ? 1 : 0;
  return {
    originX: originX + first * pitchX,
    originY: originY + first * pitchY,
    pitchX: 2 * pitchX,
    pitchY: 2 * pitchY,
    cols: Math.ceil((cols - first) / 2),
    rows: Math.ceil((rows - first) / 2),
  };
}

/** How much more often odd cells are like their next neighbour than even ones, and how many even ones could be compared. */
function pairing(
  keys: readonly (string | null)[],
  hasNext: (cell: number) => boolean,
  placeOf: (cell: number) => number,
  step: number,
): { lean: number; pairs: number } {
  const [pairs, alike] = [
    [0, 0],
    [0, 0],
  ];
  for (const [i, key] of keys.entries()) {
    const next = hasNext(i) ? keys[i + step] : null;
    if (!key || !next) continue;
    pairs[placeOf(i) % 2]++;
    if (key === next) alike[placeOf(i) % 2]++;
  }
  const rate = (parity: 0 | 1) => (pairs[parity] ? alike[parity] / pairs[parity] : 0);
  return { lean: rate(1) - rate(0), pairs: pairs[0] };
}
