import type { EngineContext } from '../core/context.ts';
import type { PixelImage } from '../image/types.ts';
import { rulerCredible } from '../rulers/band.ts';
import { detectRulerBand } from '../rulers/bottom-band.ts';

/**
 * Where a grid ends, and the first row that may hold its key: `above` rows before that end, which may have been measured too
 * low, or right below a ruler under the grid.
 */
export function belowGrid(
  { setting }: EngineContext,
  image: PixelImage,
  gridBottom: number,
  above: number,
): { gridBottom: number; top: number } {
  const { h } = image;
  const top = Math.max(0, gridBottom - above, Math.round(h * setting('LEGEND_SCAN_FLOOR')));
  const ruler = setting('LEGEND_RULER_FIX') ? detectRulerBand(image) : null;
  if (!ruler || !rulerCredible(gridBottom, ruler, h) || ruler.ytopPx === null || ruler.ybotPx === null)
    return { gridBottom, top };
  return { gridBottom: ruler.ytopPx, top: ruler.ybotPx + 2 < h - 5 ? ruler.ybotPx + 2 : top };
}
