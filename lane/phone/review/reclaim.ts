import { countCells } from '../../cells/cell-codes.ts';
import { codeKey, normCode } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import { filled, type TextReview } from './review.ts';

/** A code's colours must agree this well for cells to be given to it. */
const AGREE = { chipAndBlock: 40, bead: 45 };

/** The colours of codes whose quantity was printed, where nothing speaks against them. */
type Anchors = ReadonlyMap<string, Rgb>;

/**
 * Sorts cells by the colours of those codes whose quantity was printed: cells of other codes that clearly have one of
 * these colours take it, those like none are emptied. Answers how many were.
 */
export function reclaimCells(ctx: EngineContext, review: TextReview): number {
  const { legend, codes, written, report } = review;
  const verified: Anchors = new Map([...legend.printed].flatMap((code) => verifiedAnchor(review, code)));
  if (verified.size < 2) return 0;
  const known = knownShare(ctx, review, verified);
  const needed = ctx.setting('LEG_RECLAIM_COV');
  if (known < needed) {
    const [has, needs] = [known, needed].map((part) => Math.round(100 * part));
    report.reclaim = `gated 覆盖${has}%<${needs}% 锚不完整不开火`;
    return 0;
  }

  /** Cells by the code that they took, or lost. */
  const changed: Record<Change['kind'], Record<string, number>> = { moved: {}, pollution: {}, blanked: {} };
  const lost = new Set<string>();
  for (const [i, text] of codes.entries()) {
    const code = text && normCode(text);
    const change = code && changeOf(ctx, review, verified, i, code);
    if (!change) continue;
    const { kind, home } = change;
    codes[i] = home && (written.get(home) ?? home);
    const named = home ?? code;
    changed[kind][named] = (changed[kind][named] ?? 0) + 1;
    if (kind !== 'pollution') lost.add(code);
  }
  const changes = filled({ ...changed, evicted: evictEmptied(review, lost) });
  if (Object.keys(changes).length) report.reclaim = changes;
  return Object.values(changed.blanked).reduce((sum, cells) => sum + cells, 0);
}

const ownColour = ({ legend }: TextReview, code: string): Rgb | undefined =>
  legend.blockOf?.[code] ?? MARD.get(code);

/** The share of the beads whose colour some code of the key has: the others may belong to codes that weren't read. */
function knownShare({ setting }: EngineContext, review: TextReview, verified: Anchors): number {
  const { legend, declared, codes, colours } = review;
  const anchors = [...verified.values()];
  for (const code of Object.keys(declared).map(codeKey)) {
    const colour = ownColour(review, code);
    if (colour && !legend.printed.has(code)) anchors.push(colour);
  }
  const beads = colours.filter((_, i) => codes[i]);
  const near = setting('LEG_RECLAIM_D');
  const known = beads.filter((colour) => anchors.some((anchor) => colourDistance(anchor, colour) <= near));
  return beads.length ? known.length / beads.length : 1;
}

interface Change {
  /** Whether the cell left a code that was printed, or another one, for one that was printed, or for none. */
  kind: 'pollution' | 'moved' | 'blanked';
  home: string | null;
}

/** What a cell's colour makes of it; null when it stays. */
function changeOf(
  { setting }: EngineContext,
  review: TextReview,
  verified: Anchors,
  cell: number,
  code: string,
): Change | null {
  const near = setting('LEG_RECLAIM_D');
  const far = setting('LEG_RECLAIM_BLANK_D');
  const colour = review.colours[cell];
  const best = nearestTwo(verified, (anchor) => colourDistance(anchor, colour));
  if (!best) return null;
  const isClear = best.distance <= near && best.second - best.distance >= setting('LEG_RECLAIM_MARGIN');
  if (review.legend.printed.has(code)) {
    const anchor = verified.get(code);
    const isAway = anchor && colourDistance(anchor, colour) > far;
    return isAway && isClear && best.code !== code ? { kind: 'pollution', home: best.code } : null;
  }
  if (isClear) return { kind: 'moved', home: best.code };
  const own = review.written.has(code) ? ownColour(review, code) : undefined;
  const isAtHome = own && colourDistance(own, colour) <= near;
  return isAtHome || best.distance <= far ? null : { kind: 'blanked', home: null };
}

/** Takes those codes out of the key that lost their last cells. Answers them as they were written. */
function evictEmptied({ legend, declared, codes }: TextReview, lost: ReadonlySet<string>): string[] {
  const counts = countCells(codes);
  const evicted = Object.keys(declared).filter((key) => lost.has(codeKey(key)) && !counts.has(codeKey(key)));
  for (const key of evicted) {
    delete declared[key];
    legend.unverified.delete(codeKey(key));
    delete legend.blockOf?.[codeKey(key)];
  }
  return evicted;
}

/** What the text reader saw around a code, or the key's block; nothing when colours contradict each other. */
function verifiedAnchor({ pairs, legend }: TextReview, code: string): [string, Rgb][] {
  const chip = pairs.get(code)?.sw;
  const block = legend.blockOf?.[code];
  const bead = MARD.get(code);
  const anchor = chip ?? block;
  if (!anchor || (chip && block && colourDistance(chip, block) > AGREE.chipAndBlock)) return [];
  return bead && colourDistance(anchor, bead) > AGREE.bead ? [] : [[code, anchor]];
}
