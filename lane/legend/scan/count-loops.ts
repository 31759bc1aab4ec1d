/*
 * Gives a legend item another, unclaimed code when its printed quantity or its code disagrees with
 * what the grid shows, judging the choices by count, colour or both. The three exported passes
 * change the items and the claims of one shared `Evidence` in place through `move`, so a code that
 * one item takes is closed to those handled after it. The two matching passes skip items that
 * already have `movedFrom`, so an earlier move stands.
 */
import { isColourTooWeak } from '../../colour/family.ts';
import { gateDistance } from '../../colour/gate-distance.ts';
import { COMMON_MARD, MARD, nearestTwo } from '../../colour/mard.ts';
import { isNearWhite } from '../../colour/shade.ts';
import { groupBy } from '../../math/group.ts';
import { type Evidence, isClaimed, move, sharesHead } from './evidence.ts';
import { countTolerance, type LegendItem } from './items.ts';

/*
 * Corrections by count: a block whose quantity doesn't fit its code in the grid, but fits another one that no block
 * claims, was most likely misread.
 */

const FAR = 1e9;

/** Codes whose count fits a quantity: first those that are easily confused, loosely; then all, strictly. */
function* fitting(
  evidence: Evidence,
  item: LegendItem,
  related: boolean,
): Generator<[code: string, strict: boolean]> {
  const { code: own, quantity } = item;
  for (const [code, cells] of evidence.grid.counts) {
    if (code === own || isClaimed(evidence, code) || (related && !sharesHead(code, own))) continue;
    // The cast holds because each caller has already skipped items without a quantity.
    const off = Math.abs(cells - (quantity as number));
    const strict = off <= countTolerance(cells);
    // For 100 cells the strict limit is 5 and the loose one 50: a quantity of 130 yields a related
    // code, marked as not strict, and is refused in the unrelated round.
    if (strict || (related && off <= Math.max(5, Math.ceil(0.5 * cells)))) yield [code, strict];
  }
}

/** Of several blocks with one code the one that fits best keeps it. */
export function resolveDuplicates(evidence: Evidence): void {
  const { items, grid, proven } = evidence;
  const groups = groupBy(items, ({ quantity, code }) => (quantity === null ? null : code));
  for (const [code, group] of groups) {
    const cells = grid.counts.get(code);
    if (group.length < 2 || cells === undefined) continue;
    const off = ({ quantity }: LegendItem) => Math.abs((quantity as number) - cells);
    // A proven colour outweighs a closer count; between equally close items the earlier one stays.
    const keeper =
      group.find((item) => proven.has(item)) ?? group.reduce((a, b) => (off(b) < off(a) ? b : a));
    for (const item of group) {
      if (item === keeper) continue;
      // When neither search finds a free code the item keeps its duplicate, and as `movedFrom`
      // stays unset, `matchCounts` can still try it.
      const better = freeBeadOf(evidence, item) ?? countMatch(evidence, item);
      if (better) move(evidence, item, better);
    }
  }
}

/** The unclaimed bead that a block clearly has the colour of. */
function freeBeadOf(evidence: Evidence, { code, colour }: LegendItem): string | null {
  const { ctx } = evidence;
  if (!ctx.setting('DUP_PAL_RESCUE')) return null;
  const free = [...MARD].filter(([name]) => name !== code && !isClaimed(evidence, name));
  const nearest = nearestTwo(free, (bead) => gateDistance(colour, bead));
  if (!nearest || nearest.distance > 25) return null;
  // Both the gap and the ratio must hold: distances 6 and 10 pass, 6 and 9 fail on the gap, 12 and
  // 18 fail on the ratio, since 12 is more than 10.8.
  const isClear = nearest.second - nearest.distance >= 4 && nearest.distance <= 0.6 * nearest.second;
  return isClear && !isColourTooWeak(ctx, code, nearest.code) ? nearest.code : null;
}

/**
 * Tries related codes with the loose limit first and turns to the strict search over all codes
 * only if that finds nothing; within a round the nearest grid colour wins.
 */
function countMatch(evidence: Evidence, item: LegendItem): string | null {
  const gate = evidence.ctx.setting('LEG_DUP_CGATE');
  for (const related of [true, false]) {
    let best: { code: string; distance: number } | null = null;
    for (const [code] of fitting(evidence, item, related)) {
      const anchor = evidence.grid.anchors.get(code);
      // A code without an anchor stays eligible, but loses to one whose colour is known.
      const distance = anchor ? gateDistance(item.colour, anchor) : FAR;
      const bead = MARD.get(code);
      // The gate measures against the bead if there is one, else against the grid's colour; a
      // setting of 0 switches it off.
      if (gate && (bead ? gateDistance(item.colour, bead) : distance) > gate) continue;
      if (!best || distance < best.distance) best = { code, distance };
    }
    if (best) return best.code;
  }
  return null;
}

/** Moves blocks whose code the grid doesn't have. */
export function matchCounts(evidence: Evidence): void {
  const { items, grid, claims, proven } = evidence;
  for (const item of items) {
    if (item.quantity === null || item.movedFrom || proven.has(item)) continue;
    // Claims are read afresh for each item: once one of two duplicates has moved away, the other
    // is the sole holder and stays.
    if (grid.counts.has(item.code) && claims.get(item.code) === 1) continue;
    const better = bestByColour(evidence, item, true) ?? bestByColour(evidence, item, false);
    if (better) move(evidence, item, better);
  }
}

interface Match {
  code: string;
  strict: boolean;
  /** From the block's colour to the grid's cells of that code. */
  distance: number;
}

/**
 * Picks the fitting code whose grid cells look most like the block, then lets the palette overrule
 * that choice if another fitting code's bead is clearly nearer.
 */
function bestByColour(evidence: Evidence, item: LegendItem, related: boolean): string | null {
  const { setting } = evidence.ctx;
  const usesPalette = setting('MAIN_PAL_TIEBREAK');
  const quantity = item.quantity as number;
  const toBead = (code: string) => {
    const bead = MARD.get(code);
    return bead ? gateDistance(item.colour, bead) : FAR;
  };
  const isBetter = (match: Match, than: Match) =>
    setting('MAIN_STRICT_FIRST') && match.strict !== than.strict
      ? match.strict
      : match.distance < than.distance;
  let best: Match | null = null;
  let champion: string | null = null;
  for (const [code, strict] of fitting(evidence, item, related)) {
    const anchor = evidence.grid.anchors.get(code);
    if (!anchor) continue;
    const distance = gateDistance(item.colour, anchor);
    // Only a related code with a strict count may lie as far as 40; a weaker match on either side
    // needs a closer colour.
    if (distance > (related && strict ? 40 : 22)) continue;
    if (usesPalette && MARD.has(code)) {
      const isLargeAndOff = !strict && quantity >= 50 && toBead(code) > setting('MAIN_PAL_GATE');
      if (isLargeAndOff && !isNearWhite(item.colour, 225)) continue;
      // The champion is tracked apart from `best`, by distance to the ideal bead instead of the
      // grid's cells, and stays null when the palette isn't used.
      if (!champion || toBead(code) < toBead(champion)) champion = code;
    }
    const match = { code, strict, distance };
    if (!best || isBetter(match, best)) best = match;
  }
  if (!best) return null;
  // With a quantity of 30 or more, a champion at 5 replaces a best code whose bead lies at 12, but
  // not one at 9. A best code without a bead counts as `FAR` and loses too.
  const isOverruled =
    champion !== null && quantity >= 30 && toBead(champion) <= 6 && toBead(best.code) - toBead(champion) >= 5;
  return isOverruled ? champion : best.code;
}

/** Small quantities, which counts of a few cells can't tell apart without the colour. */
export function matchSmallCounts(evidence: Evidence): void {
  const { items, grid, claims, proven } = evidence;
  for (const item of items) {
    const { code, quantity, movedFrom } = item;
    if (quantity === null || quantity >= 8 || movedFrom || proven.has(item)) continue;
    if (claims.get(code) !== 1 || grid.counts.has(code)) continue;
    let best: { code: string; distance: number } | null = null;
    for (const [other, cells] of grid.support) {
      // Codes in `counts` are left to `matchCounts`; this pass looks at those that only `support`
      // knows.
      if (other === code || isClaimed(evidence, other) || grid.counts.has(other)) continue;
      const distance = smallMatch(evidence, item, other, cells);
      if (distance !== null && (!best || distance < best.distance)) best = { code: other, distance };
    }
    if (best) move(evidence, item, best.code);
  }
}

/** How far a block's colour lies from a rare code's bead; null when they can't be the same. */
function smallMatch({ ctx, grid }: Evidence, item: LegendItem, other: string, cells: number): number | null {
  const { setting } = ctx;
  const quantity = item.quantity as number;
  const bead = COMMON_MARD.get(other);
  if (!bead || Math.abs(cells - quantity) > 1) return null;
  const distance = gateDistance(item.colour, bead);
  if (distance > 18) return null;
  if (setting('GUARD_OFF')) return distance;
  if (cells < 2) return null;
  const own = COMMON_MARD.get(item.code);
  // If the grid shows the item's present code at least as often as the other, a move needs a
  // colour gain of the set margin; without a bead for the present code there is nothing to
  // compare, so it is refused.
  if (setting('LEG_SMALL_SELFACC') && cells <= (grid.support.get(item.code) ?? 0)) {
    const isClearer = own && gateDistance(item.colour, own) - distance >= setting('LEG_SMALL_SELFACC_D');
    if (!isClearer) return null;
  }
  const isDecisive =
    distance <= 2 &&
    [...COMMON_MARD].every(
      ([code, colour]) => code === other || gateDistance(item.colour, colour) - distance >= 6,
    );
  // Counts of one or two fit too many codes by chance, so there the colour must single out one
  // bead.
  return quantity <= 2 && !isDecisive ? null : distance;
}
