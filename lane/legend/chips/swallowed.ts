import { type EngineContext, trace } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { losesCodes } from '../../lattice/edges/printed-codes.ts';
import { type ChipStrip, chipStripFind } from './find-strip.ts';
import { countNamedChips } from './named.ts';

const MOST_ROWS = 5;
const FEWEST_LEFT = 10;

/**
 * The chips under a lattice, and the lattice without the rows that it has over them. Rows stay whose codes can be read, or
 * which the chart's print counts or its lines enclose: the parts of a figure that reach the last rows look much like chips.
 */
export async function endAboveChips(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
): Promise<{ loc: GridGeometry; chips: ChipStrip | null }> {
  const { chips, rows } = findSwallowed(ctx, image, loc);
  if (rows === loc.rows) return { loc, chips };
  const shorter = { ...loc, rows };
  return loc.isCounted || loc.isSure || (await losesCodes(model, image, loc, shorter))
    ? { loc, chips: null }
    : { loc: shorter, chips };
}

/** The chips under a lattice, and how many of its rows lie above them. */
function findSwallowed(
  ctx: EngineContext,
  image: PixelImage,
  loc: GridGeometry,
): { chips: ChipStrip | null; rows: number } {
  const { originY, pitchY, rows } = loc;
  try {
    const below = chipStripFind(ctx, image, loc);
    if (below) return { chips: below, rows };
    const bottom = originY + rows * pitchY;
    const top = Math.max(0, Math.round(bottom - 4.5 * pitchY));
    const end = Math.min(image.h - 1, Math.round(bottom + 3 * pitchY));
    const chips = end - top >= pitchY ? chipStripFind(ctx, image, loc, [top, end]) : null;
    if (!chips || chips.rows[0].by0 >= bottom - 0.5 * pitchY) return { chips: null, rows };
    const { matched, total } = countNamedChips(image, chips);
    const above = matched >= 4 && matched >= 0.6 * total ? rowsAbove(loc, chips) : rows;
    const isCut = above < rows && rows - above <= MOST_ROWS && above >= FEWEST_LEFT;
    return isCut ? { chips, rows: above } : { chips: null, rows };
  } catch (error) {
    trace(ctx, 'SWALLOW', () => `failed: ${error}`);
    return { chips: null, rows };
  }
}

/** The rows of a lattice that are left when those go that chips cover by half or more. */
export function rowsAbove(
  { originY, pitchY, rows }: GridGeometry,
  { rows: chipRows }: Pick<ChipStrip, 'rows'>,
): number {
  const [top, end] = [chipRows[0].by0, chipRows[chipRows.length - 1].by1];
  const overlap = (row: number) =>
    Math.min(end, originY + (row + 1) * pitchY) - Math.max(top, originY + row * pitchY);
  let left = rows;
  while (left > 0 && overlap(left - 1) >= 0.5 * pitchY) left--;
  return left;
}
