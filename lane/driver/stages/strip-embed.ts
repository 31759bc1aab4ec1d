import { countCells } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import { gateDistance } from '../../colour/gate-distance.ts';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { isNearWhite } from '../../colour/shade.ts';
import type { EngineContext } from '../../core/context.ts';
import { anchorColours } from '../../corrections/anchors.ts';
import type { PixelImage } from '../../image/types.ts';
import { EXPLAINS, explained } from '../../legend/explained.ts';
import type { Legend } from '../../legend/legend.ts';
import { gridBox } from '../../legend/lines/read-key.ts';
import { onWhitePaper } from '../../legend/paper/white-paper.ts';
import { mergeStripGroups } from '../../legend/strip/merge.ts';
import { type StripBar, type StripLegend, scanLegendStrip } from '../../legend/strip/read-strip.ts';
import { nativeRereadBars } from '../../legend/strip/reread.ts';
import { replaceLegend } from '../changes.ts';
import type { RecognitionRun } from '../state.ts';

/** A key that names so many of the grid's beads leaves nothing to look for. */
const WHOLE = 0.97;
const FEWEST_BARS = 3;
const LOWEST_BAND = 40;

export interface EmbeddedStrip {
  /** The rows of the picture in which the bars were looked for. */
  region: [number, number];
  bars: number;
  /** Codes whose bead has the hue of its bar. */
  endorsed?: ReadonlySet<string>;
}

/**
 * Takes a row of colour bars above or below the grid for the key, where the reading before it left beads unnamed that the
 * bars name.
 */
export async function stripEmbed(ctx: EngineContext, run: RecognitionRun): Promise<EmbeddedStrip | null> {
  const { picture, grid, legend } = run;
  const counts = countCells(grid.codes);
  const known = explained(Object.keys(legend.declared ?? {}).map(codeKey), counts);
  if (ctx.setting('NO_EMBED') || legend.isAbsent || grid.beadRescued || known >= WHOLE) return null;
  const page = onWhitePaper(picture, gridBox(picture, grid.loc));
  for (const region of bandsBeside(run)) {
    const strip = await readBand(ctx, run, page, region);
    if (!strip?.barsRaw || strip.barsRaw.length < FEWEST_BARS) continue;
    const endorsed = ctx.setting('LEG_PHBAND') ? new Set<string>() : null;
    const anchors = anchorColours(grid.codes, grid.colours);
    const merged = mergeStripGroups(ctx, strip, grid.codes, anchors, endorsed);
    const named = merged && explained(Object.keys(merged), counts);
    if (!named || named < EXPLAINS || named <= known) continue;
    const own = Object.keys(merged).length;
    const isTrusted = ctx.setting('LEG_EMBED_TRUST') && blocksBorneOut(ctx, run) >= own;
    if (isTrusted) return null;
    adopt(run, merged, strip.barsRaw, counts);
    return { region, bars: strip.barsRaw.length, ...(endorsed && { endorsed }) };
  }
  return null;
}

/** Where a person framed the key, else below the grid first, where most charts have it. */
function bandsBeside({ picture: { h }, grid: { loc }, marks }: RecognitionRun): [number, number][] {
  const { legendRows } = marks;
  if (legendRows) return [[Math.round(legendRows.y0), Math.min(h - 1, Math.round(legendRows.y1))]];
  const top = Math.max(0, Math.floor(loc.originY));
  const bottom = Math.min(h - 1, Math.ceil(loc.originY + loc.rows * loc.pitchY));
  const bands: [number, number][] = [];
  if (h - 1 - bottom >= LOWEST_BAND) bands.push([bottom + 1, h - 1]);
  if (top - 1 >= LOWEST_BAND) bands.push([0, top - 1]);
  return bands;
}

async function readBand(
  ctx: EngineContext,
  { sessions, picture, grid }: RecognitionRun,
  page: PixelImage,
  region: [number, number],
): Promise<StripLegend | null> {
  const { stripLegend, legendLine: sessLine, cellHiStrip: sessHi } = sessions;
  const { scale, taken } = picture;
  const options = { region, sessLine, sessHi, wm: grid.markedPaper };
  const strip = await scanLegendStrip(ctx, stripLegend, page, options);
  // Of a picture that was straightened the file shows other pixels.
  if (strip?.barsRaw && ctx.setting('LEG_STRIP_NATIVE') && scale < 1 && !taken) {
    await nativeRereadBars(ctx, stripLegend, picture, strip.barsRaw).catch(() => 0);
  }
  return strip;
}

/** How many of the key's blocks have their bead's colour; 0 when too many haven't to trust the key. */
function blocksBorneOut(
  { setting }: EngineContext,
  { legend: { declared, blockOf } }: RecognitionRun,
): number {
  const distances = Object.keys(declared ?? {}).flatMap((key) => {
    const [block, bead] = [blockOf?.[key] ?? blockOf?.[codeKey(key)], MARD.get(codeKey(key))];
    return block && bead ? [gateDistance(block, bead)] : [];
  });
  const near = distances.filter((distance) => distance <= setting('LEG_EMBED_TRUST_DE')).length;
  const isKey =
    distances.length >= setting('LEG_EMBED_TRUST_MIN') &&
    near >= setting('LEG_EMBED_TRUST_RATE') * distances.length;
  return isKey ? distances.length : 0;
}

function adopt(
  run: RecognitionRun,
  merged: Record<string, number>,
  bars: readonly StripBar[],
  counts: ReadonlyMap<string, number>,
): void {
  const { legend } = run;
  const { declared: before, blockOf } = legend;
  const declared: Legend = { ...merged };
  const isColoured = (block: Rgb | undefined) => block && !isNearWhite(block);
  for (const key of Object.keys(before ?? {})) {
    // Codes that were read on a block of their own stay.
    if (!(codeKey(key) in merged) && isColoured(blockOf?.[key]))
      declared[codeKey(key)] = before?.[key] ?? null;
  }
  for (const code in merged) {
    const printed = bars.find((bar) => bar.printed === code)?.quantity;
    const isPrinted = printed === merged[code] || (printed && !counts.get(code));
    legend.printed.delete(code);
    legend.unverified.delete(code);
    (isPrinted ? legend.printed : legend.unverified).add(code);
  }
  const items = Object.entries(declared).map(([code, quantity]) => `${code}:${quantity}`);
  replaceLegend(run, declared, { nc: items.length, items: items.join(','), route: 'strip-embed' });
}
