import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSessions } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import { losesCodes } from '../lattice/printed-codes.ts';
import { sizeByRulers } from '../rulers/size.ts';
import { readTitle } from '../text/read-title.ts';
import { sizedAs } from '../text/title-size.ts';

/** A title and rulers that differ by more don't speak of the same grid. */
const NEAR = 2;

/**
 * Corrects a grid's size by what the chart itself says of it: the numbers on its rulers and the size in its title. Null
 * when they say nothing, or what would cut off beads.
 */
export async function settleSize(
  ctx: EngineContext,
  { chipDigitText, cell }: Pick<ModelSessions, 'chipDigitText' | 'cell'>,
  image: PixelImage,
  loc: GridGeometry,
  isPhoto: boolean,
): Promise<GridGeometry | null> {
  try {
    const counted = chipDigitText ? await sizeByRulers(chipDigitText, image, loc, isPhoto) : null;
    // Only where a sheet is bent may rulers miscount.
    const printed = counted && !isPhoto ? counted : await trustTitle(ctx, image, loc, counted, isPhoto);
    if (!printed || (printed !== loc && (await losesCodes(cell, image, loc, printed, 1)))) return null;
    return { ...printed, rocrFixed: true };
  } catch (error) {
    trace(ctx, 'PRINTED_SIZE', () => `failed: ${error}`);
    return null;
  }
}

/** A title is seldom misread by a few cells; yet only rulers tell where the first cell is. */
async function trustTitle(
  ctx: EngineContext,
  image: PixelImage,
  found: GridGeometry,
  counted: GridGeometry | null,
  isPhoto: boolean,
): Promise<GridGeometry | null> {
  const loc = counted ?? found;
  const title = await readTitle(ctx, image, loc, isPhoto);
  ctx.run.title = title;
  if (!title) return counted;
  const { cols, rows } = title;
  const apart = Math.max(Math.abs(cols - loc.cols), Math.abs(rows - loc.rows));
  if (apart === 0) return loc;
  if (counted) return apart <= NEAR ? { ...counted, cols, rows } : counted;
  const start = nearest(found, title);
  return start.cols === cols && start.rows === rows ? start : sizedAs(image, start, title);
}

/** A title doesn't tell where its grid begins: per axis, the lattice as found or as first modelled is nearer to that. */
function nearest(found: GridGeometry, { cols, rows }: Pick<GridGeometry, 'cols' | 'rows'>): GridGeometry {
  const { modelled = found } = found;
  const isNearer = (a: number, b: number, size: number) => Math.abs(a - size) < Math.abs(b - size);
  return {
    ...found,
    ...(isNearer(modelled.cols, found.cols, cols) && { originX: modelled.originX, cols: modelled.cols }),
    ...(isNearer(modelled.rows, found.rows, rows) && { originY: modelled.originY, rows: modelled.rows }),
  };
}
