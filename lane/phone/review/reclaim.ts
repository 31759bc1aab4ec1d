import { countCells } from '../../cells/correct/declared.ts';
import { codeKey, normCode } from '../../colour/codes.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD, nearestTwo } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import { filled, type TextReview } from './review.ts';

/** A code's colours must agree this well for cells to be given to it. */
const AGREE = { chipAndBlock: 40, bead: 45 };

/**
 * Sorts cells by the colours of those codes whose quantity was printed: cells of other codes that clearly have one of
 * these colours take it, those like none are emptied. Answers how many were.
 */
export function reclaimCells({ setting }: EngineContext, review: TextReview): number {
  const { legend, declared, codes, colours, written, report } = review;
  const verified = new Map([...legend.printed].flatMap((code) => verifiedAnchor(review, code)));
  if (verified.size < 2) return 0;
  const near = setting('LEG_RECLAIM_D');
  const far = setting('LEG_RECLAIM_BLANK_D');
  const ownAnchor = (code: string) => legend.blockOf?.[code] ?? MARD.get(code);
  const anchors = [...verified.values()];
  for (const code of Object.keys(declared).map(codeKey)) {
    const colour = ownAnchor(code);
    if (colour && !legend.printed.has(code)) anchors.push(colour);
  }
  const beads = colours.filter((_, i) => codes[i]);
  const known = beads.filter((colour) => anchors.some((anchor) => colourDistance(anchor, colour) <= near));
  const share = known.length / Math.max(1, beads.length);
  if (beads.length && share < setting('LEG_RECLAIM_COV')) {
    const [has, needs] = [share, setting('LEG_RECLAIM_COV')].map((part) => Math.round(100 * part));
    report.reclaim = `gated 覆盖${has}%<${needs}% 锚不完整不开火`;
    return 0;
  }

  const moved: Record<string, number> = {};
  const pollution: Record<string, number> = {};
  const blanked: Record<string, number> = {};
  const lost = new Set<string>();
  const clearHome = (colour: Rgb) => {
    const best = nearestTwo(verified, (anchor) => colourDistance(anchor, colour));
    const isClear =
      best && best.distance <= near && best.second - best.distance >= setting('LEG_RECLAIM_MARGIN');
    return { best, home: isClear ? best.code : null };
  };
  const tally = (record: Record<string, number>, code: string) => {
    record[code] = (record[code] ?? 0) + 1;
  };
  for (const [i, text] of codes.entries()) {
    const code = text && normCode(text);
    if (!code) continue;
    const { best, home } = clearHome(colours[i]);
    if (legend.printed.has(code)) {
      const anchor = verified.get(code);
      const isAway = anchor && colourDistance(anchor, colours[i]) > far;
      if (!isAway || !home || home === code) continue;
      codes[i] = written.get(home) ?? home;
      tally(pollution, home);
    } else if (home) {
      codes[i] = written.get(home) ?? home;
      tally(moved, home);
      lost.add(code);
    } else {
      const anchor = written.has(code) ? ownAnchor(code) : undefined;
      const isAtHome = anchor && colourDistance(anchor, colours[i]) <= near;
      if (isAtHome || !best || best.distance <= far) continue;
      codes[i] = null;
      tally(blanked, code);
      lost.add(code);
    }
  }
  const counts = countCells(codes);
  const evicted = Object.keys(declared).filter((key) => lost.has(codeKey(key)) && !counts.has(codeKey(key)));
  for (const key of evicted) {
    delete declared[key];
    legend.unverified.delete(codeKey(key));
    delete legend.blockOf?.[codeKey(key)];
  }
  const changes = filled({ moved, pollution, blanked, evicted });
  if (Object.keys(changes).length) report.reclaim = changes;
  return Object.values(blanked).reduce((sum, cells) => sum + cells, 0);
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
