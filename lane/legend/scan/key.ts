import type { CellCodes } from '../../cells/cell-codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSessions } from '../../core/sessions.ts';
import { type GridGeometry, scaled } from '../../geometry/lattice.ts';
import { decodeFile } from '../../image/decode.ts';
import { downscaleRGB } from '../../image/resample.ts';
import type { PixelImage } from '../../image/types.ts';
import { latticeLegendBand } from '../legend-band.ts';
import { gridBox } from '../lines/read-key.ts';
import { onWhitePaper } from '../paper/white-paper.ts';
import { type BlockLegend, scanLegend } from './scan.ts';
import type { LegendScanOptions } from './state.ts';

/** The picture's file, and what was done to its pixels before they were read. */
interface Upload {
  file: Uint8Array;
  scale: number;
  taken: unknown;
}

interface ReadGrid {
  loc: GridGeometry;
  codes: CellCodes;
  markedPaper: { base: Rgb } | null;
}

/**
 * Scans for a key made of blocks: in the rows that a person framed, else in the band that looks like a legend, enlarged,
 * and when that yields little in all that lies below the grid.
 */
export async function scanForKey(
  ctx: EngineContext,
  sessions: ModelSessions,
  page: PixelImage,
  upload: Upload,
  grid: ReadGrid,
  framed: { y0: number; y1: number } | null,
): Promise<BlockLegend | null> {
  const { setting } = ctx;
  const { loc, codes, markedPaper } = grid;
  const readers: LegendScanOptions = {
    sessNew: sessions.cellLegendNew,
    sessQty: sessions.appQty ?? sessions.appQtyApp,
    sessQtyP: sessions.appQtyP,
    sessHi: sessions.cellHiStrip ?? sessions.cellHi,
    wm: markedPaper,
  };
  const models = { codes: sessions.cellLegend, grid: sessions.cell };
  const scan = (image: PixelImage, lattice: GridGeometry, options: LegendScanOptions) =>
    scanLegend(
      ctx,
      models,
      image,
      { loc: lattice, codes },
      { ...readers, ...options, srScale: image.w / page.w },
    );
  if (framed) return scan(page, loc, { region: framed });

  const ground = setting('LEG_BANDLOC_BGT');
  const band = setting('LEG_BANDLOC') ? latticeLegendBand(ctx, page, ground) : null;
  if (band) {
    const large = inFullSize(ctx, upload, loc) ?? enlargedPage(ctx, page);
    const scale = large.w / page.w;
    const found = await scan(
      large,
      { ...loc, ...scaled(loc, scale) },
      {
        region: { y0: band.y0 * scale, y1: band.y1 * scale },
        protDE: setting('LEG_PROT_DE'),
        colorRecover: setting('LEG_COLOR_RECOVER'),
        colorRecoverMargin: setting('LEG_COLOR_MARGIN'),
        ...(setting('LEG_TRUST_BAND') && { supportDE: setting('LEG_SUP_DE') }),
      },
    );
    if (found && Object.keys(found.legend ?? {}).length >= setting('LEG_BAND_MINOUT'))
      return { ...found, scale };
  }
  return scan(page, loc, {});
}

/** The uploaded picture where it had to be made smaller to be read: small print may be legible there. */
function inFullSize(
  ctx: EngineContext,
  { file, scale, taken }: Upload,
  loc: GridGeometry,
): PixelImage | null {
  // Of a picture that was straightened the file shows other pixels.
  if (!ctx.setting('LEG_NATIVE') || scale >= 1 || taken) return null;
  try {
    const image = decodeFile(ctx, file);
    if (Math.max(image.w, image.h) > ctx.setting('LEG_NATIVE_MAXEDGE')) return null;
    return onWhitePaper(image, gridBox(image, { ...loc, ...scaled(loc, 1 / scale) }));
  } catch {
    return null;
  }
}

function enlargedPage({ setting }: EngineContext, page: PixelImage): PixelImage {
  const edge = Math.max(page.w, page.h) * setting('LEG_BANDLOC_K');
  return edge <= setting('LEGEND_UP_MAXPX') ? downscaleRGB(page, edge) : page;
}
