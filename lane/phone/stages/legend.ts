/*
 * Gets the legend into run.legend, by lines first and, where that gives nothing, as text from a
 * strip of the picture. The text path finds the strip, audits it and then completes the audit with
 * a second reading, each step using what the one before left on the run. Failures decline the run
 * only where no cell model is there to do without a legend. Timings and reading counts go into
 * run.notes along the way.
 */
import type { EngineContext } from '../../core/context.ts';
import { update } from '../../core/update.ts';
import { chipStripFind } from '../../legend/chips/find-strip.ts';
import { latticeLegendBand } from '../../legend/legend-band.ts';
import { narrowReader } from '../../text/crop-readers.ts';
import { keyCode } from '../codes.ts';
import { legendQtyPpAudit } from '../legend/audit.ts';
import type { AuditOptions, AuditReaders } from '../legend/audit-run.ts';
import { readByLines } from '../legend/by-lines.ts';
import { readLegendBelow } from '../legend/self-read.ts';
import type { LegendAudit, LegendRows } from '../legend/types.ts';
import { decline, logLine, mark } from '../progress.ts';
import type { PhoneRun } from '../state.ts';

/** From so many codes on the first reader's legend is kept, and only completed. */
const TRUSTED = 6;
/**
 * With so many codes a second reading is skipped, provided neither the codes seen nor the title's
 * colours exceed the codes paired.
 */
const PLENTY = 15;

/** Reads the legend's codes with their quantities: line by line where the cells say what to expect, else as text, under the grid. */
export async function readLegend(ctx: EngineContext, run: PhoneRun): Promise<void> {
  run.legend = await readByLines(run);
  if (run.legend) mark(ctx, run, 'legend');
  else await readAsText(ctx, run);
}

async function readAsText(ctx: EngineContext, run: PhoneRun): Promise<void> {
  const { legendProfile: profile, legendReads } = run.notes;
  const start = ctx.host.now();
  const strip = findStrip(ctx, run);
  // Without a strip run.legend stays null, and a run with a cell model simply goes on.
  if (!strip) return isNeeded(run) ? decline(ctx, run, '图例条未检出') : undefined;
  run.strip = strip;
  const found = ctx.host.now();
  run.audit = await audit(ctx, run);
  if (run.audit?.attempts) run.notes.legendAttempts = run.audit.attempts;
  const audited = ctx.host.now();
  // Needs run.audit, which it returns as it is, extends by new codes or replaces.
  run.legend = await complete(ctx, run);
  if (profile) {
    update(profile, {
      locateMs: found - start,
      auditMs: audited - found,
      selfMs: ctx.host.now() - audited,
    });
    if (legendReads) profile.rec = legendReads;
  }
  mark(ctx, run, 'legend');
  // A legend object without pairs counts as empty, too.
  const isEmpty = !run.legend || !Object.keys(run.legend.pairs).length;
  if (isEmpty && isNeeded(run)) decline(ctx, run, '图例读空');
}

/** Without the model that reads cells well, only the legend tells which codes to expect in them. */
const isNeeded = ({ sessions }: PhoneRun): boolean => !sessions.cell;

/**
 * Looks for chips first, then for a legend band, and last takes everything under the grid. With
 * originY 100, 50 rows and a pitch of 20 the grid ends at 1100; a picture 1120 high then has no
 * room below, as more than 30 pixels must remain.
 */
function findStrip(ctx: EngineContext, run: PhoneRun): LegendRows | null {
  const { picture, loc, titled, options } = run;
  const { h } = picture;
  const chips = chipStripFind(ctx, picture, titled);
  if (chips) return chips;
  const bottom = Math.round(loc.originY + loc.rows * loc.pitchY);
  const hasRoom = bottom < h - 30;
  // A band may start up to one row above the grid's end and still count as below it.
  const band = latticeLegendBand(ctx, picture);
  // Single beads look like a legend's colours, too: a band inside the grid counts only where nothing else is left.
  const isBelow = band !== null && band.y0 >= bottom - loc.pitchY;
  if (band && (isBelow || !(hasRoom || options.analysisResized)))
    return { rows: [{ by0: band.y0, by1: h - 1 }] };
  // Null here means that neither chips, an acceptable band nor room under the grid was found.
  return hasRoom ? { rows: [{ by0: bottom, by1: h - 1 }] } : null;
}

function audit(ctx: EngineContext, run: PhoneRun): Promise<LegendAudit | null> {
  const { sessions, picture, titled, strip, readOnce, isOptimised, options } = run;
  const { nativeReadBoxes, nativeDet, nativeVision } = options;
  const read = readOnce ?? nativeReadBoxes;
  const readers: AuditReaders = {
    ...(read && { nativeReadBoxes: read }),
    ...(nativeDet && { nativeDet }),
    ...(nativeVision && { nativeVision }),
  };
  // Stays null without a title, and spreading null into the options adds nothing.
  const title = run.title && { total: run.title.total, colors: run.title.colors };
  // Holds the reader itself rather than true, so both parts must be there before chip crops are
  // read with it.
  const optimised = isOptimised && nativeReadBoxes;
  // Outside prepareOnly the audit gets null for its options, so title, statistics and profile are
  // passed on only in that mode.
  const auditOptions: AuditOptions | null = options.prepareOnly
    ? {
        prepareOnly: true,
        ...title,
        recStats: run.notes.legendReads,
        profile: run.notes.legendProfile,
        ...(optimised && !options.jsChipCrops && { readChipCrops: nativeReadBoxes }),
        reuseAuditFields: Boolean(optimised) && !run.title?.colors,
      }
    : null;
  return legendQtyPpAudit(ctx, sessions, picture, titled, strip, auditOptions, readers);
}

/** Has the legend read a second way when the first one seems to have missed codes, and adds what that finds. */
async function complete(ctx: EngineContext, run: PhoneRun): Promise<LegendAudit | null> {
  const { audit, title } = run;
  const known = Object.keys(audit?.pairs ?? {}).length;
  const seen = audit?.codeToks.length ?? 0;
  // For example, 16 pairs with 16 codes seen are whole under a title of 16 colours, but a title of
  // 18 calls for another reading.
  const isWhole = known >= PLENTY && seen <= known && (title?.colors ?? 0) <= known;
  if (!ctx.setting('LSEG_SELFREAD') || !run.titled.rows || isWhole) return audit;
  const isTrusted = known >= TRUSTED;
  // A first reading of fewer than six codes is withheld, so that it neither locks codes nor lends
  // its fields to the second.
  const found = await readAgain(ctx, run, isTrusted ? audit : null);
  if (!found) return audit;
  // A weak first reading gives way only to more codes: with 4 pairs known, a second reading needs
  // at least 5 code texts.
  if (!isTrusted || !audit) return found.codeToks.length > known ? found : audit;
  // Bringing known codes into one form keeps a found A1 from being added beside an A01.
  const codes = new Set(Object.keys(audit.pairs).map(keyCode));
  const added = Object.entries(found.pairs).filter(([code]) => !codes.has(code));
  // Returns the same object on purpose: prepareResult tells the legend's source by comparing it
  // with run.audit.
  if (!added.length) return audit;
  return {
    ...audit,
    pairs: { ...audit.pairs, ...Object.fromEntries(added) },
    codeToks: [...new Set([...audit.codeToks, ...found.codeToks])],
    selfRead: true,
  };
}

/** By the grid's geometry alone; what a trusted first reading confirmed needs no third look. */
async function readAgain(
  ctx: EngineContext,
  run: PhoneRun,
  trusted: LegendAudit | null,
): Promise<LegendAudit | null> {
  const { sessions, vocab, picture, titled, isOptimised, title, notes } = run;
  const { nativeReadBoxes, nativeDet } = run.options;
  // An empty list would pass `every`, which is why isText below also asks for its length.
  const attempts = notes.legendProfile?.attempts ?? [];
  const timing: Record<string, number> = {};
  // Hung into the profile before the reading starts, so timings written before a failure are kept.
  if (notes.legendProfile) notes.legendProfile.self = timing;
  try {
    const { legend, ...seen } = await readLegendBelow(ctx, sessions, vocab, picture, titled, {
      titleColors: title?.colors ?? null,
      recStats: notes.legendReads,
      timing,
      ...(nativeReadBoxes && { fullWidthRead: nativeReadBoxes }),
      ...(trusted?.verifiedFields && { auditFields: trusted.verifiedFields }),
      ...(isOptimised && {
        ...(nativeDet && { nativeDet }),
        ...(nativeReadBoxes && { nativeRead: narrowReader(ctx, nativeReadBoxes, 256) }),
        lockedKeys: new Set(Object.keys(trusted?.pairs ?? {}).flatMap((code) => keyCode(code) ?? [])),
        isText: attempts.length > 0 && attempts.every((attempt) => attempt.chipOcrSkippedForCoverage),
      }),
    });
    // Everything returned beside the legend becomes notes, replacing notes of the same name.
    Object.assign(notes, seen);
    return legend;
  } catch (error) {
    logLine(ctx, `self-read: ${error}`);
    // Null lets complete fall back on the first reading.
    return null;
  }
}
