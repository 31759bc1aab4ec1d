import { normCode } from '../../colour/codes.ts';
import { dERGB } from '../../colour/gate-distance.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { Legend } from '../../legend/legend.ts';
import type { CellLogits } from '../logits.ts';
import type { CellCodes } from '../read.ts';
import { countCells, jointScore, modelCode, quantitiesOf } from './declared.ts';

const SAME_COLOUR = 12;
/** A cell that prefers its own reading by more speaks against another one. */
const STRONGLY = -5;

/**
 * Finds keys that the legend's reader misread: a declared code that no cell has, where an undeclared one of the same
 * letter has about as many cells as were declared. Answers per such key the code that it should be.
 */
export function detectMisreadKeys(
  codes: CellCodes,
  legend: Legend,
  anchors: ReadonlyMap<string, Rgb>,
  logits: CellLogits | null,
): Map<string, string> {
  const counts = countCells(codes);
  const quantities = quantitiesOf(legend);
  const fixes = new Map<string, string>();
  const claimed = new Set<string>();
  for (const [declared, quantity] of quantities) {
    if (counts.has(declared) || quantity === null || !normCode(declared)) continue;
    const tolerance = Math.max(2, Math.ceil(0.05 * quantity));
    let best: string | null = null;
    let apart = tolerance + 1;
    for (const [read, count] of counts) {
      const difference = Math.abs(count - quantity);
      if (read[0] !== declared[0] || quantities.has(read) || claimed.has(read) || difference >= apart)
        continue;
      if (isVetoed(declared, read)) continue;
      [best, apart] = [read, difference];
    }
    if (!best) continue;
    fixes.set(declared, best);
    claimed.add(best);
  }
  return fixes;

  /** Two codes of different colours need print that could be either. */
  function isVetoed(declared: string, read: string): boolean {
    const [first, second] = [anchors.get(declared), anchors.get(read)];
    if (!first || !second || dERGB(first, second) < SAME_COLOUR) return false;
    const [target, own] = [modelCode(declared), modelCode(read)];
    if (!logits || !target || !own) return true;
    return codes.some(
      (code, i) =>
        code !== null &&
        normCode(code) === read &&
        jointScore(logits, i, target) - jointScore(logits, i, own) < STRONGLY,
    );
  }
}
