import { bucketsOf } from '../cells/buckets.ts';
import type { CellCodes } from '../cells/cell-codes.ts';
import { normCode } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import type { Legend } from '../legend/legend.ts';
import { looksRatherLike } from './anchors.ts';
import { isMissing, quantitiesOf } from './quantities.ts';

const MIN_TOLERANCE = 2;

/** Codes that differ in their letter or in their number only: what a misreading makes of each other. */
const isAlike = (first: string, second: string): boolean =>
  first[0] === second[0] || first.slice(1) === second.slice(1);

/**
 * Finds keys that the legend's reader misread: a declared code with hardly a cell, where an undeclared one that reads
 * much like it has about as many cells as were declared, and rather its own colour than the declared code's. Answers per
 * such key the code that it should be.
 */
export function detectMisreadKeys(
  codes: CellCodes,
  legend: Legend,
  colours: readonly Rgb[],
): Map<string, string> {
  const buckets = bucketsOf(codes, colours);
  const quantities = quantitiesOf(legend);
  const fixes = new Map<string, string>();
  const claimed = new Set<string>();
  for (const [declared, quantity] of quantities) {
    if (!normCode(declared) || !isMissing(buckets.get(declared)?.cells.length, quantity)) continue;
    // With next to nothing declared, any stray misreading would fit.
    if (quantity === null || quantity <= MIN_TOLERANCE) continue;
    let best: string | null = null;
    let apart = Math.max(MIN_TOLERANCE, Math.ceil(0.05 * quantity)) + 1;
    for (const { code, cells, colour } of buckets.values()) {
      const difference = Math.abs(cells.length - quantity);
      if (difference >= apart || quantities.has(code) || claimed.has(code)) continue;
      if (!isAlike(code, declared) || looksRatherLike(colour, declared, code)) continue;
      [best, apart] = [code, difference];
    }
    if (!best) continue;
    fixes.set(declared, best);
    claimed.add(best);
  }
  return fixes;
}
