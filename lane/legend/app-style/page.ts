import type { EngineContext } from '../../core/context.ts';
import { boxSize, type PixelBox } from '../../glyph/ink.ts';
import type { GridGeometry, PixelImage } from '../../image/types.ts';
import { rulerCredible } from '../../rulers/band.ts';
import { detectRulerBand } from '../../rulers/bottom-band.ts';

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
  { setting }: EngineContext,
  image: PixelImage,
  loc: GridGeometry,
  startShare?: number,
): AppPage | null {
  const { rgb, w, h } = image;
  let gridBottom = Math.ceil(loc.originY + loc.rows * loc.pitchY);
  const above = Math.max(Math.round(2 * loc.pitchY), 60);
  let top = Math.max(0, gridBottom - above, Math.round(h * setting('LEGEND_SCAN_FLOOR')));
  const ruler = setting('LEGEND_RULER_FIX') ? detectRulerBand(rgb, w, h) : null;
  if (ruler && rulerCredible(gridBottom, ruler, h) && ruler.ytopPx !== null && ruler.ybotPx !== null) {
    gridBottom = ruler.ytopPx;
    if (ruler.ybotPx + 2 < h - 5) top = ruler.ybotPx + 2;
  }
  if (startShare !== undefined) {
    top = Math.round(h * startShare);
    gridBottom = top;
  }
  return h - top > 4 ? { rgb, w, h, loc, gridBottom, top } : null;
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
