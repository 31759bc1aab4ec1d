import type { EngineContext } from '../../core/context.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { belowGrid } from '../below-grid.ts';

/** A page as an app exports it, with the part of it that may hold the key. */
export interface AppPage extends PixelImage {
  loc: GridGeometry;
  /** Its lower edge. */
  gridBottom: number;
  /** The first row that is searched. */
  top: number;
}

/** One colour of the key. */
export interface AppBlock extends PixelBox {
  /** Hardly darker than the paper. */
  isPale?: true;
  /** Where a flat bar carries its code and, behind it, its quantity. */
  parts?: { code: PixelBox; quantity: PixelBox };
}

/** What lies below the grid and its last rows, or below `startShare` of the page's height; null when that is nothing. */
export function keyPage(
  ctx: EngineContext,
  image: PixelImage,
  loc: GridGeometry,
  startShare?: number,
): AppPage | null {
  const { rgb, w, h } = image;
  const start = Math.round(h * (startShare ?? 0));
  const gridEnd = Math.ceil(loc.originY + loc.rows * loc.pitchY);
  const place =
    startShare === undefined
      ? belowGrid(ctx, image, gridEnd, Math.max(Math.round(2 * loc.pitchY), 60))
      : { gridBottom: start, top: start };
  return h - place.top > 4 ? { rgb, w, h, loc, ...place } : null;
}

/** The shortest side of a block. */
export const smallestSide = ({ loc: { pitchX, pitchY } }: AppPage): number =>
  Math.max(14, Math.round(0.5 * Math.min(pitchX, pitchY)));

/** Blocks of this width have room for a code and a quantity side by side. */
export const bigWidth = ({ loc: { pitchX, pitchY } }: AppPage): number =>
  Math.max(60, 2.5 * Math.max(pitchX, pitchY));
export const BIG_HEIGHT = 24;

export function isBig(page: AppPage, block: PixelBox): boolean {
  const { w, h } = boxSize(block);
  return w >= bigWidth(page) && h >= BIG_HEIGHT;
}

/** How far off a row's middle a block may lie. */
export const rowTolerance = (block: PixelBox): number => Math.max(0.8 * boxSize(block).h, 12);
