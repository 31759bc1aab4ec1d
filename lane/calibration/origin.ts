import type { ModelSession } from '../core/sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { readingLead } from './code-clearness.ts';

/** So few cells tell already where a lattice lies quite wrong. */
const GLANCE = 16;
/** Codes that are read with such a lead stand in the middle of their cells. */
const CLEAR = 4;
/** How much clearer codes must become for the lattice to move. */
const GAIN = 1.5;
/** Shares of a cell, to the right and down. */
type Step = readonly [number, number];
/** Shares of a cell by which an axis can be off: a lattice that fits the print but not the lines. */
const SHIFTS = [-1 / 2, -1 / 3, -1 / 6, 1 / 6, 1 / 3, 1 / 2];
const DOWN = SHIFTS.map((shift): Step => [0, shift]);
const ACROSS = SHIFTS.map((shift): Step => [shift, 0]);
/** Small codes in a corner of their cells are read only where both axes are moved; they are wider than high. */
const CORNERS: readonly Step[] = [
  [-1 / 6, -1 / 3],
  [1 / 6, -1 / 3],
  [-1 / 6, 1 / 3],
  [1 / 6, 1 / 3],
];
/** Under a spot in their bead's colour codes have but a strip of the cell, so that much of it is left off on all sides. */
const BELOW: readonly Step[] = [
  [0, 1 / 4],
  [0, 1 / 3],
];
const AROUND_STRIP = 0.21;
/** With a smaller lead than this hardly any code is read right. */
const LEGIBLE = 2;

const movedBy = (loc: GridGeometry, [right, down]: Step): GridGeometry => ({
  ...loc,
  originX: loc.originX + right * loc.pitchX,
  originY: loc.originY + down * loc.pitchY,
});

/** Moves a lattice whose cells cut through the printed codes to where the model reads them best. */
export async function settleOrigin(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<GridGeometry> {
  let best = loc;
  let clearest = await readingLead(model, image, loc);
  const tryMoves = async (start: GridGeometry, moves: readonly Step[], needed: number) => {
    for (const move of moves) {
      const moved = movedBy(start, move);
      if ((await readingLead(model, image, moved, GLANCE)) < LEGIBLE / 2) continue;
      const clear = await readingLead(model, image, moved);
      if (clear > Math.max(needed, clearest)) [best, clearest] = [moved, clear];
    }
  };
  if (clearest < CLEAR) await tryMoves(best, DOWN, GAIN * clearest);
  if (clearest < CLEAR) await tryMoves(best, ACROSS, GAIN * clearest);
  if (clearest < LEGIBLE) await tryMoves(loc, CORNERS, LEGIBLE);
  if (clearest < LEGIBLE) await tryMoves({ ...loc, codeMargin: AROUND_STRIP }, BELOW, LEGIBLE);
  return best.originY === loc.originY ? best : { ...best, isMovedToCodes: true };
}
