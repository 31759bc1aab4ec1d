import { type Bucket, bucketsOf } from '../cells/buckets.ts';
import type { CellCodes } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import { ciede2000, type Lab, type Rgb } from '../colour/lab.ts';
import { BEAD_LABS, closestBead, UNSEEN_BEADS } from '../colour/nearest.ts';
import type { EngineContext } from '../core/context.ts';
import type { Legend } from '../legend/legend.ts';
import { groupBy } from '../math/group.ts';
import { passQuantity } from './cross-validate.ts';
import { quantitiesOf } from './quantities.ts';

export interface Arbitrated {
  /** Codes whose cells all took another code. */
  map: Record<string, string>;
  /** Codes of which some cells did. */
  split: Record<string, { to: string; n: number }>;
  moved: number;
  moved2: number;
}

interface Poll {
  bucket: Bucket;
  /** The bead whose colour most cells have, their share, and the share of those that have their own code's. */
  favourite: string;
  agree: number;
  own: number;
  /** The cells that have the favourite's colour. */
  voters: number[];
  /** The bead whose colour all have together. */
  looksLike: string;
}

/** The share of a code's cells that must vote alike for all of them to move. */
const UNITED = 0.9;

/**
 * Lets each cell vote for the bead that has its colour, whatever was read in it. A code whose cells overwhelmingly vote
 * for another declared one becomes that one; where opinions are mixed, only those cells move. Null when none do. Codes
 * that are `settled` keep their cells.
 */
export function mergeByColour(
  ctx: EngineContext,
  codes: CellCodes,
  legend: Legend,
  colours: readonly Rgb[],
  settled: ReadonlySet<string> = new Set(),
): Arbitrated | null {
  if (ctx.setting('CARB_OFF')) return null;
  const polls = new Map<string, Poll>();
  for (const bucket of bucketsOf(codes, colours).values()) {
    if (BEAD_LABS.has(bucket.code)) polls.set(bucket.code, hold(ctx, bucket, colours));
  }
  const declared = quantitiesOf(legend);
  const isTarget: TargetTest = (from, to, apart) =>
    to !== from &&
    !settled.has(from) &&
    polls.get(to)?.looksLike === to &&
    declared.has(from) &&
    declared.has(to) &&
    ciede2000(BEAD_LABS.get(from) as Lab, BEAD_LABS.get(to) as Lab) >= apart;
  const united = unitedCodes(ctx, polls, isTarget);
  const mixed = mixedCodes(ctx, polls, isTarget, new Set(united.map(({ bucket }) => bucket.code)));

  const found: Arbitrated = { map: {}, split: {}, moved: 0, moved2: 0 };
  for (const { bucket, favourite } of united) {
    for (const i of bucket.cells) codes[i] = favourite;
    found.map[bucket.code] = favourite;
    found.moved += bucket.cells.length;
  }
  for (const { bucket, favourite, voters } of mixed) {
    for (const i of voters) codes[i] = favourite;
    found.split[bucket.code] = { to: favourite, n: voters.length };
    found.moved2 += voters.length;
  }
  return found.moved + found.moved2 ? found : null;
}

type Polls = ReadonlyMap<string, Poll>;
/** Whether a code's cells may take another code, whose bead must look so different. */
type TargetTest = (from: string, to: string, apart: number) => boolean;

const unityOf = ({ setting }: EngineContext): number => setting('CARB_AGREE') ?? UNITED;

/** Codes of which all cells move. */
const unitedCodes = (ctx: EngineContext, polls: Polls, isTarget: TargetTest): Poll[] =>
  [...polls.values()].filter(
    ({ bucket: { code, cells }, favourite, agree }) =>
      cells.length >= ctx.setting('CARB_NMIN') &&
      agree >= unityOf(ctx) &&
      !UNSEEN_BEADS.has(code) &&
      isTarget(code, favourite, ctx.setting('CARB_DHEX')),
  );

/** Codes of which some cells do; none moves to a code that itself moves. */
const mixedCodes = (
  ctx: EngineContext,
  polls: Polls,
  isTarget: TargetTest,
  moving: ReadonlySet<string>,
): Poll[] =>
  [...polls.values()].filter(
    ({ bucket: { code }, favourite, agree, own, voters }) =>
      agree >= ctx.setting('CARB_MIX_AGREE') &&
      agree < unityOf(ctx) &&
      own > 0 &&
      voters.length >= ctx.setting('CARB_MIX_NMIN') &&
      ![code, favourite].some((either) => moving.has(either) || UNSEEN_BEADS.has(either)) &&
      isTarget(code, favourite, ctx.setting('CARB_MIX_DHEX')),
  );

function hold(ctx: EngineContext, bucket: Bucket, colours: readonly Rgb[]): Poll {
  const nearest = ([red, green, blue]: Rgb) =>
    closestBead(ctx, Math.round(red), Math.round(green), Math.round(blue)).code;
  const votes = groupBy(bucket.cells, (i) => nearest(colours[i]));
  const [favourite, voters] = [...votes].reduce((best, vote) =>
    vote[1].length > best[1].length ? vote : best,
  );
  const share = (cells: readonly number[]) => cells.length / bucket.cells.length;
  return {
    bucket,
    favourite,
    agree: share(voters),
    own: share(votes.get(bucket.code) ?? []),
    voters,
    looksLike: nearest(bucket.colour),
  };
}

/** Lets quantities follow cells, except printed ones that are beyond doubt: there the difference stays visible. */
export function passQuantities(
  legend: Legend,
  { map, split }: Arbitrated,
  trusted: ReadonlySet<string>,
): void {
  const pass = (from: string, to: string, cells: number) => {
    const quantity = quantitiesOf(legend).get(from);
    if (!quantity || trusted.has(from) || trusted.has(codeKey(to))) return;
    passQuantity(legend, from, to, Math.min(cells, quantity));
  };
  for (const [from, to] of Object.entries(map)) pass(from, to, Number.POSITIVE_INFINITY);
  for (const [from, { to, n }] of Object.entries(split)) pass(from, to, n);
}
