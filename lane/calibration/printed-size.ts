import { type EngineContext, trace } from '../core/context.ts';
import type { DeclaredSize } from '../core/run-state.ts';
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
  const countByRulers = async () => (chipDigitText ? sizeByRulers(chipDigitText, image, loc, isPhoto) : null);
  try {
    for (const printed of await printedSizes(ctx, image, loc, isPhoto, countByRulers)) {
      if (printed === loc || !(await losesCodes(cell, image, loc, printed, 1)))
        return { ...printed, rocrFixed: true };
    }
  } catch (error) {
    trace(ctx, 'PRINTED_SIZE', () => `failed: ${error}`);
  }
  return null;
}

/** The lattices that the chart's print may mean, the likeliest first. */
async function printedSizes(
  ctx: EngineContext,
  image: PixelImage,
  loc: GridGeometry,
  isPhoto: boolean,
  countByRulers: () => Promise<GridGeometry | null>,
): Promise<GridGeometry[]> {
  // Where a sheet is bent its rulers may miscount, so there its title is asked first.
  const sure = isPhoto ? null : await countByRulers();
  if (sure) return [sure];
  const title = await readTitle(ctx, image, loc, isPhoto);
  ctx.run.title = title;
  if (title?.cols === loc.cols && title.rows === loc.rows) return [loc];
  const counted = isPhoto ? await countByRulers() : null;
  if (title) return resized(image, loc, counted, title);
  return counted ? [counted] : [];
}

/**
 * The lattices that a title may mean. It is seldom misread by a few cells, yet only rulers tell where the first cell is;
 * else the clearest borders do, unless they are a key's.
 */
function resized(
  image: PixelImage,
  found: GridGeometry,
  counted: GridGeometry | null,
  { cols, rows }: DeclaredSize,
): GridGeometry[] {
  if (counted) {
    const apart = Math.max(Math.abs(cols - counted.cols), Math.abs(rows - counted.rows));
    return [apart <= NEAR ? { ...counted, cols, rows } : counted];
  }
  const start = nearest(found, { cols, rows });
  if (start.cols === cols && start.rows === rows) return [start];
  const clearest = sizedAs(image, start, { cols, rows });
  return clearest ? [clearest, { ...start, cols, rows }] : [];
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
