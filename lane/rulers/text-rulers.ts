/*
 * Measures a chart's lattice from the numbers printed in its margins. Each margin is read into a
 * fit kept in the shared run, and each axis then picks a winner from the fits of its two sides.
 * When just one axis is decided, its extent shows where the grid's edges are, and the other axis
 * is read again in narrow bands there. A winner that beat a disagreeing opposite side is checked
 * once more before the result is built. Fits must be in the run before an axis is decided, since
 * the decisions look at nothing newer.
 */
import type { EngineContext } from '../core/context.ts';
import type { Axis, PerAxis } from '../geometry/axis.ts';
import { type GridGeometry, gridOf } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import type { Region } from '../text/detect.ts';
import { charactersOf, type TextSessions } from '../text/read.ts';
import { axisOf, type Side } from './four-sides.ts';
import type { RailFit } from './rail-fit.ts';
import { provenRail, type RulerRun, rulerLine, type TextRulerOptions } from './ruler-run.ts';
import { readSide } from './text-side.ts';

export interface TextRulers extends GridGeometry {
  /** Crops that needed no reading. */
  savedWeak: number;
  savedOpposing: number;
  /** The last number on top, bottom, left and right; 0 without a ruler. */
  sides: number[];
  /** The share of numbers read on the ruler that decided. */
  coverageX: number;
  coverageY: number;
}

/**
 * The winning fit and the grounds for it: both sides agree, one trusted side of two, a single
 * side, or a single side backed by the chart's lines. The second leads to another look in
 * reviewed. Null means undecided.
 */
type Decision = { win: RailFit; how: '双边一致' | '可信单边' | '单边' | '格线互证单边' } | null;

const SIDES: Record<Axis, readonly [Side, Side]> = { X: ['top', 'bot'], Y: ['left', 'right'] };
/**
 * Bands thinner than this many pixels are not read.
 */
const LOWEST = 8;

/** A chart's lattice from the numbers on its rulers alone, read as text; null unless both axes are sure. */
export async function rulerGeoPP(
  ctx: EngineContext,
  sessions: TextSessions,
  image: PixelImage,
  opts: TextRulerOptions = {},
): Promise<TextRulers | null> {
  if (!sessions.ppDet || !sessions.ppRec || !sessions.ppDict) return null;
  const run = startRun(ctx, sessions, charactersOf(sessions.ppDict), image, opts);
  await readMargins(run);
  // Looks at the fits as they are at the time of the call, so it is called again after a second
  // reading. An otherPitch of 0 means that none is known and never counts as near.
  const decide = (axis: Axis, otherPitch = 0) =>
    pickAxis(run, axis, otherPitch) ?? pickLineSupportedAxis(run, axis);
  const decided: PerAxis<Decision> = { X: decide('X'), Y: decide('Y') };
  // Comes before the second reading, so with this option an undecided axis ends the attempt
  // instead of causing more reads.
  if (opts.onlyVerifiedSides && !(decided.X && decided.Y)) return null;
  for (const [axis, across] of [
    ['X', 'Y'],
    ['Y', 'X'],
  ] as const) {
    const known = decided[across];
    // Helps when exactly one axis is decided. With both undecided there is no extent to place the
    // bands by, and both turns are skipped.
    if (decided[axis] || !known) continue;
    await reRead(run, SIDES[axis], known.win, known.win.pitch);
    decided[axis] = decide(axis, known.win.pitch);
  }
  const { X, Y } = await reviewed(run, decided);
  if (!X || !Y) return null;
  const found = {
    cols: X.win.count,
    rows: Y.win.count,
    pitchX: X.win.pitch,
    pitchY: Y.win.pitch,
    originX: X.win.origin,
    originY: Y.win.origin,
  };
  if (!isSquareAndInside(found, image)) return null;
  return {
    ...found,
    savedWeak: run.savedWeak,
    savedOpposing: run.savedOpposing,
    sides: (['top', 'bot', 'left', 'right'] as const).map((side) => run.fits[side]?.count ?? 0),
    coverageX: X.win.cover / X.win.count,
    coverageY: Y.win.cover / Y.win.count,
  };
}

function startRun(
  ctx: EngineContext,
  sessions: TextSessions,
  vocab: readonly string[],
  image: PixelImage,
  opts: TextRulerOptions,
): RulerRun {
  const [top = false, bot = false, left = false, right = false] = opts.lineChecks ?? [];
  // Names the axis with one confirmed side when the other axis has both. With top, bottom and left
  // confirmed it is Y, whose margins are then skipped and left to the narrow bands.
  const narrow = !opts.narrowFirst
    ? null
    : top && bot && left !== right
      ? 'Y'
      : left && right && top !== bot
        ? 'X'
        : null;
  const confirmed = { top, bot, left, right };
  return {
    ctx,
    sessions,
    vocab,
    image,
    opts,
    confirmed,
    narrow,
    fits: {},
    savedWeak: 0,
    savedOpposing: 0,
  };
}

async function readMargins(run: RulerRun): Promise<void> {
  const { opts, confirmed, narrow, image } = run;
  const { w, h } = image;
  // On a picture of 1000 × 800 the top band ends at 96, the bottom one starts at 704, and the side
  // bands are 100 wide.
  const boxes: Record<Side, Region> = {
    top: [0, 0, w, Math.round(0.12 * h)],
    bot: [0, Math.round(0.88 * h), w, h],
    left: [0, 0, Math.round(0.1 * w), h],
    right: [Math.round(0.9 * w), 0, w, h],
  };
  const isFramed = Boolean(opts.limitRulerReads && !opts.readAllOpposing && confirmed.top && confirmed.bot);
  // A side is marked as opposing once its opposite has had its turn. That is normally the right
  // one; with bottom moved to the front, top becomes one, too.
  const order: Side[] = isFramed ? ['bot', 'top', 'left', 'right'] : ['top', 'bot', 'left', 'right'];
  for (const side of order) {
    if (axisOf(side) === narrow || (opts.onlyVerifiedSides && !confirmed[side])) continue;
    const box = opts.onlyVerifiedSides ? bandOnRuler(run, side) : boxes[side];
    if (!box) continue;
    const hint = (axisOf(side) === 'X' ? opts.pHintX : opts.pHintY) ?? 0;
    const opposing = side === 'right' || (side === 'top' && isFramed);
    const fit = await readSide(run, { side, box, hint, opposing });
    if (fit) run.fits[side] = fit;
  }
}

/** A narrow band around the line on which the known lattice expects the numbers. */
function bandOnRuler({ opts, image: { w, h } }: RulerRun, side: Side): Region | null {
  if (!opts.lineSeed) return null;
  const isLevel = axisOf(side) === 'X';
  const across = gridOf(opts.lineSeed)[isLevel ? 'Y' : 'X'];
  const centre = rulerLine(across, side);
  // Reaches two thirds of a cell to both sides: a centre at 30 with a pitch of 20 gives 16 to 44,
  // clipped to the picture.
  const from = Math.max(0, Math.floor(centre - 0.66 * across.pitch));
  const to = Math.min(isLevel ? h : w, Math.ceil(centre + 0.66 * across.pitch));
  if (to - from < LOWEST) return null;
  return isLevel ? [0, from, w, to] : [from, 0, to, h];
}

function isQualified({ opts }: RulerRun, axis: Axis, fit: RailFit, otherPitch: number): boolean {
  const hint = (axis === 'X' ? opts.pHintX : opts.pHintY) ?? 0;
  const isNear = (pitch: number) => pitch > 0 && Math.abs(fit.pitch - pitch) / pitch <= 0.08;
  // The ruler must start at 1, with 95% of its numbers supporting it and a pitch within 8% of the
  // hint or the other axis's. Of 30 numbers 29 are enough, 28 are not.
  return fit.least === 1 && fit.cover / fit.count >= 0.95 && (isNear(hint) || isNear(otherPitch));
}

function pickAxis(run: RulerRun, axis: Axis, otherPitch: number): Decision {
  const [first, second] = SIDES[axis].map((side) => run.fits[side]);
  if (first && second) {
    // With equal counts the side with more supporting numbers wins, and the first one on a tie.
    if (first.count === second.count)
      return { win: second.cover > first.cover ? second : first, how: '双边一致' };
    const trusted = [first, second].filter((fit) => isQualified(run, axis, fit, otherPitch));
    // With different counts exactly one side must qualify; if both or neither do, nothing tells
    // which to believe.
    return trusted.length === 1 ? { win: trusted[0], how: '可信单边' } : null;
  }
  const only = first ?? second;
  return only && only.cover / only.count >= 0.7 ? { win: only, how: '单边' } : null;
}

/** The only confirmed side of an axis counts when it repeats what the chart's lines say. */
function pickLineSupportedAxis({ opts, confirmed, fits }: RulerRun, axis: Axis): Decision {
  const sides = SIDES[axis].filter((side) => confirmed[side]);
  // Three sides must be confirmed in all, so the other axis has both of its own and this one has a
  // single side.
  if (!opts.lineSeed || Object.values(confirmed).filter(Boolean).length !== 3 || sides.length !== 1)
    return null;
  const fit = fits[sides[0]];
  const against = fits[SIDES[axis][sides[0] === SIDES[axis][0] ? 1 : 0]];
  const { count } = gridOf(opts.lineSeed)[axis];
  // The ruler may start at 2, as the count from the chart's lines makes up for an unread first
  // number.
  const isSupported = fit && fit.count === count && fit.least <= 2 && fit.cover / fit.count >= 0.9;
  if (!isSupported || (against && against.cover / against.count >= 0.7)) return null;
  return { win: fit, how: '格线互证单边' };
}

/** Reads sides again in narrow bands along the grid's edges, which the other axis's ruler gives. */
async function reRead(run: RulerRun, sides: readonly Side[], extent: RailFit, pitch: number): Promise<void> {
  const { w, h } = run.image;
  // The extent belongs to the other axis: for top and bottom it is the ruler along Y, whose origin
  // and end are the grid's upper and lower edges.
  const start = extent.origin;
  const end = extent.origin + extent.count * extent.pitch;
  // Further outwards than inwards, since numbers stand beside the grid. A pitch of 20 and a start
  // at 40 give a band from 8 to 52.
  const outside = Math.max(16, Math.round(1.6 * pitch));
  const inside = Math.max(6, Math.round(0.6 * pitch));
  const axis = axisOf(sides[0]);
  const provenFirst = run.opts.limitRulerReads && sides.length === 2 && run.narrow === axis;
  // The comparison looks at its first argument alone, which is enough because there are just two
  // sides to order.
  const ordered = provenFirst ? [...sides].sort((a) => (a === provenRail(run, axis) ? -1 : 1)) : sides;
  const size = axis === 'X' ? h : w;
  const within = (place: number) => Math.max(0, Math.min(size, Math.round(place)));
  for (const side of ordered) {
    const isNear = side === 'top' || side === 'left';
    const from = within(isNear ? start - outside : end - inside);
    const to = within(isNear ? start + inside : end + outside);
    if (to - from < LOWEST) continue;
    const box: Region = axis === 'X' ? [0, from, w, to] : [from, 0, to, h];
    const fit = await readSide(run, { side, box, hint: pitch, edgePitch: pitch });
    // A reading without a result leaves the earlier fit in place, which is why reviewed compares
    // the fit with the one from before.
    if (fit) run.fits[side] = fit;
  }
}

/** A side that won against its opposite is dropped when that one, read again, is as credible and still disagrees. */
async function reviewed(run: RulerRun, decided: PerAxis<Decision>): Promise<PerAxis<Decision>> {
  // Both axes are judged by the original decisions, so dropping X doesn't keep Y from being
  // checked against it.
  const after = { ...decided };
  for (const [axis, across] of [
    ['X', 'Y'],
    ['Y', 'X'],
  ] as const) {
    const own = decided[axis];
    const known = decided[across];
    if (own?.how !== '可信单边' || !known) continue;
    const loser = SIDES[axis].find((side) => run.fits[side] !== own.win);
    if (!loser) continue;
    const before = run.fits[loser];
    await reRead(run, [loser], known.win, own.win.pitch);
    const fit = run.fits[loser];
    // The winner falls only to a new fit that has another count and qualifies itself. An undecided
    // axis then makes the whole result null.
    if (fit && fit !== before && fit.count !== own.win.count && isQualified(run, axis, fit, known.win.pitch))
      after[axis] = null;
  }
  return after;
}

function isSquareAndInside(found: GridGeometry, { w, h }: PixelImage): boolean {
  const { X, Y } = gridOf(found);
  if (Math.abs(X.pitch - Y.pitch) / Math.min(X.pitch, Y.pitch) > 0.08) return false;
  // The lattice may stick out of the picture by up to 0.6 of a cell at each end, which leaves room
  // for slightly cropped charts and inexact fits.
  return [[X, w] as const, [Y, h] as const].every(
    ([{ origin, pitch, count }, size]) =>
      origin >= -0.6 * pitch && origin + count * pitch <= size + 0.6 * pitch,
  );
}
