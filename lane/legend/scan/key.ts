import type { CellCodes } from '../../cells/read.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSessions } from '../../core/sessions.ts';
import { downscaleRGB } from '../../image/resample.ts';
import type { GridGeometry, PixelImage } from '../../image/types.ts';
import { latticeLegendBand } from '../legend-band.ts';
import { type BlockLegend, scanLegend } from './scan.ts';
import type { LegendScanOptions } from './state.ts';

interface ReadGrid {
  loc: GridGeometry;
  codes: CellCodes;
  wm: { base: Rgb } | null;
}

/**
 * Scans for a key made of blocks: in the rows that a person framed, else in the band that looks like a legend, enlarged,
 * and when that yields little in all that lies below the grid.
 */
export async function scanForKey(
  ctx: EngineContext,
  sessions: ModelSessions,
  page: PixelImage,
  grid: ReadGrid,
  framed: { y0: number; y1: number } | null,
): Promise<BlockLegend | null> {
  const { setting } = ctx;
  const { loc, codes, wm } = grid;
  const readers: LegendScanOptions = {
    sessNew: sessions.cellLegendNew,
    sessQty: sessions.appQty ?? sessions.appQtyApp,
    sessQtyP: sessions.appQtyP,
    sessHi: sessions.cellHiStrip ?? sessions.cellHi,
    wm,
  };
  const scan = ({ rgb, w, h }: PixelImage, lattice: GridGeometry, options: LegendScanOptions) =>
    scanLegend(ctx, sessions.cellLegend, rgb, w, h, lattice, codes, loc.rows, sessions.cell, {
      ...readers,
      ...options,
      srScale: w / page.w,
    });
  if (framed) return scan(page, loc, { region: framed });

  const ground = setting('LEG_BANDLOC_BGT');
  const band = setting('LEG_BANDLOC') ? latticeLegendBand(ctx, page.rgb, page.w, page.h, ground) : null;
  if (band) {
    const edge = Math.max(page.w, page.h);
    const factor = setting('LEG_BANDLOC_K');
    const scale = edge * factor <= setting('LEGEND_UP_MAXPX') ? factor : 1;
    const found = await scan(scale === 1 ? page : downscaleRGB(page, edge * scale), enlarged(loc, scale), {
      region: { y0: band.y0 * scale, y1: band.y1 * scale },
      protDE: setting('LEG_PROT_DE'),
      colorRecover: setting('LEG_COLOR_RECOVER'),
      colorRecoverMargin: setting('LEG_COLOR_MARGIN'),
      ...(setting('LEG_TRUST_BAND') && { supportDE: setting('LEG_SUP_DE') }),
    });
    if (Object.keys(found?.legend ?? {}).length >= setting('LEG_BAND_MINOUT')) return found;
  }
  return scan(page, loc, {});
}

const enlarged = (loc: GridGeometry, scale: number): GridGeometry => ({
  ...loc,
  originX: loc.originX * scale,
  originY: loc.originY * scale,
  pitchX: loc.pitchX * scale,
  pitchY: loc.pitchY * scale,
});
