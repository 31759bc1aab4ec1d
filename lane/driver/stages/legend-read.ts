import { codeKey } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { downscaleRGB } from '../../image/resample.ts';
import type { GridGeometry } from '../../image/types.ts';
import { fillAnchors } from '../../legend/anchors.ts';
import type { LegendEntry } from '../../legend/entries.ts';
import { latticeLegendBand } from '../../legend/legend-band.ts';
import { readKey } from '../../legend/read-key.ts';
import { gridStats } from '../../legend/scan/grid-colours.ts';
import { type BlockLegend, scanLegend } from '../../legend/scan/scan.ts';
import type { LegendScanOptions } from '../../legend/scan/state.ts';
import { replaceLegend } from '../changes.ts';
import type { RecognitionRun, RunGrid } from '../state.ts';

/** A reading that names the codes of so many of the grid's beads is the chart's key. */
const EXPLAINS = 0.5;
/** From here on a printed quantity is taken as read, whatever the grid shows. */
const SURE = 0.7;

/** Reads the chart's key, line by line or, where its print is too poor for that, block by block. */
export async function legendRead(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { sessions, picture, grid, legend } = run;
  const counts = countCodes(grid);
  const loc = { ...grid.loc, rows: grid.rows };
  const entries = sessions.legendLine ? await readKey(sessions.legendLine, picture, loc, counts) : [];
  if (
    explained(
      entries.map(({ code }) => code),
      counts,
    ) >= EXPLAINS
  )
    adoptEntries(run, entries, counts);
  else {
    const scan = await scanBlocks(ctx, run);
    // Blocks that the grid knows nothing of were read in something else than a legend.
    if (explained(Object.keys(scan?.legend ?? {}), counts) >= EXPLAINS) adoptScan(run, scan, counts);
  }

  legend.stats = gridStats(picture, grid.loc, grid.codes, grid.rows);
  const { declared, blockOf } = legend;
  if (!declared) return;
  if (grid.wm && !ctx.setting('WM_TAIL_OFF')) sweepWatermark(grid, new Set(Object.keys(declared)), counts);
  if (ctx.setting('LEG_GRID_ENS')) legend.read = new Set(Object.keys(declared).map(codeKey));
  if (blockOf) fillAnchors(declared, blockOf, grid.codes, grid.loc.cols * grid.rows);
}

export function countCodes({
  codes,
  loc,
  rows,
}: Pick<RunGrid, 'codes' | 'loc' | 'rows'>): Map<string, number> {
  const counts = new Map<string, number>();
  for (const code of codes.slice(0, loc.cols * rows)) {
    if (code) counts.set(codeKey(code), (counts.get(codeKey(code)) ?? 0) + 1);
  }
  return counts;
}

/** The share of the grid's beads whose code is among `codes`. */
function explained(codes: readonly string[], counts: ReadonlyMap<string, number>): number {
  const total = [...counts.values()].reduce((sum, count) => sum + count, 0);
  const named = [...new Set(codes)].reduce((sum, code) => sum + (counts.get(code) ?? 0), 0);
  return total ? named / total : 0;
}

function adoptEntries(
  run: RecognitionRun,
  entries: readonly LegendEntry[],
  counts: ReadonlyMap<string, number>,
): void {
  const { legend } = run;
  const declared: Record<string, number | null> = {};
  for (const { code, quantity, quantitySure } of entries) {
    const count = counts.get(code) ?? null;
    if (quantity !== null && (quantity === count || quantitySure >= SURE)) {
      declared[code] = quantity;
      legend.printed.add(code);
    } else {
      declared[code] = count ?? quantity;
      legend.unverified.add(code);
    }
  }
  const items = entries.map(({ code, quantity }) => `${code}:${quantity ?? 'x'}`).join(' ');
  legend.blockOf = Object.fromEntries(
    entries.flatMap(({ code, colour }) => (colour ? [[code, colour]] : [])),
  );
  replaceLegend(run, declared, { nc: entries.length, items, lines: true });
}

/** Without a sure reading of its own a quantity counts as printed only when the grid says the same. */
function adoptScan(run: RecognitionRun, scan: BlockLegend | null, counts: ReadonlyMap<string, number>): void {
  const { legend } = run;
  legend.scan = scan;
  if (!scan?.legend) return;
  for (const code of scan.junkKeys ?? []) {
    delete scan.legend[code];
    if (scan.blockOf) delete scan.blockOf[code];
  }
  legend.blockOf = scan.blockOf ?? null;
  replaceLegend(run, scan.legend, scan.dbg);
  for (const [code, quantity] of Object.entries(scan.legend)) {
    (quantity === counts.get(code) ? legend.printed : legend.unverified).add(code);
  }
}

/** Scans the band that looks like a legend, enlarged; when that yields little, all below the grid. */
async function scanBlocks(ctx: EngineContext, run: RecognitionRun): Promise<BlockLegend | null> {
  const { setting } = ctx;
  const { sessions, picture, grid } = run;
  const { rgb, w, h } = picture;
  const readers: LegendScanOptions = {
    sessNew: sessions.cellLegendNew,
    sessQty: sessions.appQty ?? sessions.appQtyApp,
    sessQtyP: sessions.appQtyP,
    sessHi: sessions.cellHiStrip ?? sessions.cellHi,
    wm: grid.wm,
  };
  const scan = (
    image: typeof picture | { rgb: Uint8Array; w: number; h: number },
    loc: GridGeometry,
    options: LegendScanOptions,
  ) =>
    scanLegend(
      ctx,
      sessions.cellLegend,
      image.rgb,
      image.w,
      image.h,
      loc,
      grid.codes,
      grid.loc.rows,
      sessions.cell,
      {
        ...readers,
        ...options,
        srScale: image.w / w,
      },
    );

  const band = setting('LEG_BANDLOC') ? latticeLegendBand(ctx, rgb, w, h, setting('LEG_BANDLOC_BGT')) : null;
  if (band) {
    const factor = setting('LEG_BANDLOC_K');
    const edge = Math.max(w, h) * factor;
    const scale = edge <= setting('LEGEND_UP_MAXPX') ? factor : 1;
    const image = scale === 1 ? picture : downscaleRGB(picture, edge);
    const { originX, originY, pitchX, pitchY } = grid.loc;
    const scaled = {
      originX: originX * scale,
      originY: originY * scale,
      pitchX: pitchX * scale,
      pitchY: pitchY * scale,
    };
    const found = await scan(
      image,
      { ...grid.loc, ...scaled },
      {
        region: { y0: band.y0 * scale, y1: band.y1 * scale },
        protDE: setting('LEG_PROT_DE'),
        colorRecover: setting('LEG_COLOR_RECOVER'),
        colorRecoverMargin: setting('LEG_COLOR_MARGIN'),
        ...(setting('LEG_TRUST_BAND') && { supportDE: setting('LEG_SUP_DE') }),
      },
    );
    if (Object.keys(found?.legend ?? {}).length >= setting('LEG_BAND_MINOUT')) return found;
  }
  return scan(picture, grid.loc, {});
}

/** On watermarked charts codes of one or two cells that the key doesn't have are strokes of the watermark. */
function sweepWatermark(grid: RunGrid, keys: ReadonlySet<string>, counts: ReadonlyMap<string, number>): void {
  for (const [i, code] of grid.codes.entries()) {
    if (code && !keys.has(codeKey(code)) && (counts.get(codeKey(code)) ?? 0) <= 2) grid.codes[i] = null;
  }
}
