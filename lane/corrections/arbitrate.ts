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
  const { setting } = ctx;
  if (setting('CARB_OFF')) return null;
  const declared = quantitiesOf(legend);
  const polls = new Map<string, Poll>();
  for (const bucket of bucketsOf(codes, colours).values()) {
    if (BEAD_LABS.has(bucket.code)) polls.set(bucket.code, hold(ctx, bucket, colours));
  }
  const isTarget = (from: string, to: string, apart: number) =>
    to !== from &&
    !settled.has(from) &&
    polls.get(to)?.looksLike === to &&
    declared.has(from) &&
    declared.has(to) &&
    ciede2000(BEAD_LABS.get(from) as Lab, BEAD_LABS.get(to) as Lab) >= apart;

  const united = setting('CARB_AGREE') ?? UNITED;
  const found: Arbitrated = { map: {}, split: {}, moved: 0, moved2: 0 };
  for (const [code, { bucket, favourite, agree }] of polls) {
    if (bucket.cells.length < setting('CARB_NMIN') || agree < united) continue;
    if (UNSEEN_BEADS.has(code) || !isTarget(code, favourite, setting('CARB_DHEX'))) continue;
    found.map[code] = favourite;
  }
  for (const [code, { favourite, agree, own, voters }] of polls) {
    const isMixed = agree >= setting('CARB_MIX_AGREE') && agree < united && own > 0;
    if (!isMixed || voters.length < setting('CARB_MIX_NMIN') || found.map[code] || found.map[favourite])
      continue;
    if (UNSEEN_BEADS.has(code) || UNSEEN_BEADS.has(favourite)) continue;
    if (isTarget(code, favourite, setting('CARB_MIX_DHEX')))
      found.split[code] = { to: favourite, n: voters.length };
  }

  for (const [code, to] of Object.entries(found.map)) {
    const { cells } = (polls.get(code) as Poll).bucket;
    for (const i of cells) codes[i] = to;
    found.moved += cells.length;
  }
  for (const [code, { to, n }] of Object.entries(found.split)) {
    for (const i of (polls.get(code) as Poll).voters) codes[i] = to;
    found.moved2 += n;
  }
  return found.moved + found.moved2 ? found : null;
}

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
