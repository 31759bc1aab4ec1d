import { calibrate } from '../../calibration/calibrate.ts';
import { settleSize } from '../../calibration/printed-size.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { type GridGeometry, isLattice } from '../../geometry/lattice.ts';
import { losesCodes } from '../../lattice/edges/printed-codes.ts';
import { locate } from '../../lattice/locate.ts';
import { latticeBetweenRulers } from '../../rulers/ruler-bands.ts';
import type { TextRulerOptions } from '../../rulers/ruler-run.ts';
import { confirmGridRulers, lineRulerFitAgrees, rulerGeometryAgrees } from '../../rulers/side-labels.ts';
import { sizeByRulers } from '../../rulers/size.ts';
import { rulerGeoPP } from '../../rulers/text-rulers.ts';
import { narrowReader } from '../../text/crop-readers.ts';
import type { NativeReader } from '../../text/read.ts';
import { givenLattice } from '../lattice/given.ts';
import { type LineLattice, measureLineLattice } from '../lines/detect.ts';
import { decline, logLine, mark } from '../progress.ts';
import type { BoxReader, PhoneRun, RulerLattice } from '../state.ts';

/** In a chart of so many cells, fewer confirmed sides prove as much. */
const LARGE = 2048;
const SMALLEST = 6;

/**
 * Finds the chart's lattice: from its printed numbers where it has them, led by the lines that the line model saw, else
 * from the locator.
 */
export async function findLattice(ctx: EngineContext, run: PhoneRun): Promise<void> {
  const given = givenLattice(run);
  const found = given ?? (await (mayReadRulers(ctx, run) ? findByPrint(ctx, run) : locateCells(ctx, run)));
  mark(ctx, run, 'rulerGeo');
  if (!found || Math.min(found.cols, found.rows) < SMALLEST) return decline(ctx, run, 'locate');
  run.loc = found;
}

/** Numbers that led to a lattice which then failed aren't read again. */
const mayReadRulers = (ctx: EngineContext, { attempt }: PhoneRun): boolean =>
  ctx.setting('VOZAZO_GEOPP') && !attempt.withoutRulers;

async function locateCells(ctx: EngineContext, run: PhoneRun): Promise<GridGeometry | null> {
  const located = await locate(ctx, run.sessions, run.picture);
  mark(ctx, run, 'locate');
  return isLattice(located) ? located : null;
}

async function findByPrint(ctx: EngineContext, run: PhoneRun): Promise<GridGeometry | null> {
  if (!run.attempt.withoutLines) await lookForLines(ctx, run);
  const lines = isSupported(run) ? run.lines : null;
  if (lines) mark(ctx, run, 'locate');
  const led = lines
    ? (betweenBands(ctx, run, lines) ?? (await alongLines(ctx, run, lines)))
    : await onTwoSides(ctx, run);
  if (led) return takeRulers(run, led, true);
  const loc = await locateCells(ctx, run);
  if (lines) {
    const fit = await fitRulers(ctx, run, loc, { ...readingBy(run.readOnce), lineSeed: lines });
    if (fit && lineRulerFitAgrees(fit, lines, run.checks)) return takeRulers(run, fit, true);
  }
  const { cell } = run.sessions;
  if (loc && cell) return settleOnPrint(ctx, run, cell, loc);
  // All numbers around the chart as text take long: the model that reads cells tells the same sooner.
  const rulers = await fitRulers(ctx, run, loc);
  return rulers ? takeRulers(run, rulers, false) : loc;
}

/** Goes on with the lattice that printed numbers gave; `isSeeded` tells that the line model had led to them. */
function takeRulers(run: PhoneRun, rulers: RulerLattice, isSeeded: boolean): GridGeometry {
  run.rulers = rulers;
  run.attempt.tookRulers = true;
  if (isSeeded) run.attempt.tookSeededRulers = true;
  const { originX, originY, pitchX, pitchY, cols, rows } = rulers;
  return { originX, originY, pitchX, pitchY, cols, rows, rulerFixed: true };
}

/** The numbers beside a lattice say quickly how many cells it has; null where they say too little. */
async function countByRulers(
  { sessions: { cell }, picture }: PhoneRun,
  loc: GridGeometry,
): Promise<GridGeometry | null> {
  if (!cell) return null;
  const counted = await sizeByRulers(cell, picture, loc).catch(() => null);
  if (!counted?.tells.X || !counted.tells.Y) return null;
  return (await losesCodes(cell, picture, loc, counted.loc)) ? null : counted.loc;
}

/** Gives a lattice the size that the chart's print tells, and sets it onto the codes. */
async function settleOnPrint(
  ctx: EngineContext,
  run: PhoneRun,
  cell: ModelSession,
  found: GridGeometry,
): Promise<GridGeometry> {
  const { picture } = run;
  const { loc, isSizeDoubted } = await settleSize(ctx, { cell }, picture, found, false);
  run.isSettled = true;
  run.isCounted = loc.isSure === true;
  run.isSizeDoubted = isSizeDoubted;
  return (await calibrate(ctx, { cell }, picture, loc, false)).loc;
}

const confirmedSides = ({ checks }: PhoneRun): number => checks.filter(Boolean).length;
const cellsOf = ({ cols, rows }: GridGeometry): number => cols * rows;

const isSupported = (run: PhoneRun): boolean =>
  confirmedSides(run) === 4 ||
  (confirmedSides(run) === 3 && run.lines !== null && cellsOf(run.lines) >= LARGE);

/** Measures the lattice on the chart's lines, and reads a few of the numbers that should stand beside it. */
async function lookForLines(ctx: EngineContext, run: PhoneRun): Promise<void> {
  const { sessions, picture, readOnce } = run;
  const read = run.options.nativeReadBoxes;
  const profile = run.notes.rulerProfile;
  if (!profile || !sessions.linesGeo || !read || !ctx.setting('PPDGEO')) return;
  const start = ctx.host.now();
  try {
    run.lines = await measureLineLattice(sessions.linesGeo, picture);
    const measured = ctx.host.now();
    profile.lineModelMs = measured - start;
    const check = (reader: BoxReader) => confirmGridRulers(run.lines, picture.w, picture.h, reader);
    const checks = await check(narrowReader(ctx, read, 96));
    run.checks = checks.filter(Boolean).length >= 3 ? checks : await check(readOnce ?? read);
    profile.anchorReadMs = ctx.host.now() - measured;
  } catch (error) {
    logLine(ctx, `lines: ${error}`);
  }
}

const readingBy = (reader: BoxReader | null | undefined): Pick<TextRulerOptions, 'nativeReadBoxes'> =>
  reader ? { nativeReadBoxes: reader } : {};

/** The lattice that the rulers' numbers give; a failure counts as none. */
async function fitRulers(
  ctx: EngineContext,
  run: PhoneRun,
  hint: GridGeometry | null,
  more: TextRulerOptions = {},
): Promise<RulerLattice | null> {
  const { sessions, picture, options, checks, notes } = run;
  const { nativeDet, nativeReadBoxes, readAllOpposingRails = false } = options;
  const fit = rulerGeoPP(ctx, sessions, picture, {
    pHintX: hint?.pitchX ?? 0,
    pHintY: hint?.pitchY ?? 0,
    ...readingBy(nativeReadBoxes),
    ...(nativeDet && { nativeDet }),
    ...(notes.rulerProfile && { profile: notes.rulerProfile }),
    lineChecks: checks,
    readAllOpposing: readAllOpposingRails,
    ...more,
  });
  return fit.catch((error) => {
    logLine(ctx, `rulers: ${error}`);
    return null;
  });
}

/** Large charts whose picture was shrunk: one ruler along each axis is enough when its numbers are read densely. */
async function onTwoSides(ctx: EngineContext, run: PhoneRun): Promise<RulerLattice | null> {
  const { lines, checks, picture, options } = run;
  const [top, bottom, left, right] = checks;
  const isOneEach = confirmedSides(run) === 2 && (top || bottom) && (left || right);
  const read = options.nativeReadBoxes;
  if (!lines || !read || !options.analysisResized || !isOneEach || cellsOf(lines) < LARGE) return null;
  const dense = await confirmGridRulers(lines, picture.w, picture.h, narrowReader(ctx, read, 128), {
    sides: checks,
  }).catch(() => []);
  if (checks.every((isConfirmed, side) => !isConfirmed || dense[side])) return lines;
  const fit = await fitRulers(ctx, run, lines, {
    ...readingBy(run.readOnce),
    lineSeed: lines,
    limitRulerReads: true,
    readAllOpposing: false,
    onlyVerifiedSides: true,
  });
  return lineRulerFitAgrees(fit, lines, checks) ? fit : null;
}

/** On a shrunk picture the rulers' separators can still be measured when their numbers are hard to read. */
function betweenBands(ctx: EngineContext, run: PhoneRun, lines: LineLattice): RulerLattice | null {
  if (!run.options.analysisResized) return null;
  const measured = latticeBetweenRulers(ctx, run.picture, lines, { adoptAll: true });
  return rulerGeometryAgrees(measured, lines, run.checks) ? measured : null;
}

/**
 * Reads the rulers where the lines say they are: quickly first, then with more care. Numbers that fit on all four sides, or
 * on three and count as many cells, leave nothing to read.
 */
async function alongLines(
  ctx: EngineContext,
  run: PhoneRun,
  lines: LineLattice,
): Promise<RulerLattice | null> {
  const { checks } = run;
  const isCounted = async () => rulerGeometryAgrees(await countByRulers(run, lines), lines, checks);
  if (confirmedSides(run) === 4 || (await isCounted())) return lines;
  const agrees = (fit: RulerLattice | null) => lineRulerFitAgrees(fit, lines, checks);
  const seed = { ...readingBy(run.readOnce), lineSeed: lines };
  const read = run.options.nativeReadBoxes;
  if (read) {
    const quick = await fitRulers(ctx, run, lines, {
      ...seed,
      narrowFirst: true,
      readSideBoxes: sideReader(ctx, run, read),
      limitRulerReads: true,
    });
    if (agrees(quick)) return quick;
  }
  const narrow = await fitRulers(ctx, run, lines, { ...seed, narrowFirst: true });
  if (agrees(narrow)) return narrow;
  const full = await fitRulers(ctx, run, lines, seed);
  if (!agrees(full)) return null;
  if (run.notes.rulerProfile) run.notes.rulerProfile.fullWidthFit = true;
  return full;
}

/** Numbers on an axis confirmed on both sides need no more than a quick look. */
function sideReader(
  ctx: EngineContext,
  { checks, readOnce }: PhoneRun,
  read: NativeReader,
): NonNullable<TextRulerOptions['readSideBoxes']> {
  const [top, bottom, left, right] = checks;
  const compact = narrowReader(ctx, read, 128);
  return (boxes, side) => {
    const isSure = side === 'top' || side === 'bot' ? top && bottom : left && right;
    return (isSure ? compact : (readOnce ?? read))(boxes);
  };
}
