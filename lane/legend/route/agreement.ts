import { codeKey } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import type { Legend } from '../legend.ts';

/** How a legend and the grid bear each other out. Shares are of the beads whose code the grid shows often. */
export interface Agreement {
  /** Beads whose code the legend doesn't have. */
  undeclared: number;
  /** How far the legend's sum is off. */
  drift: number;
  /** The share of the legend's codes that the grid shows often. */
  borneOut: number;
  /** The grid's codes are as many as a key may have, and no single one is nearly all of it. */
  isGridSound: boolean;
}

/** `counts` says how often the grid shows its frequent codes, `blocks` how many colours the legend seemed to have. */
export function weighLegend(
  { setting }: EngineContext,
  legend: Legend,
  counts: ReadonlyMap<string, number>,
  blocks = counts.size,
): Agreement {
  const codes = new Set(Object.keys(legend).map(codeKey));
  const all = [...counts.values()];
  const beads = all.reduce((sum, count) => sum + count, 0);
  let undeclared = 0;
  for (const [code, count] of counts) if (!codes.has(code)) undeclared += count;
  let declared = 0;
  for (const [key, quantity] of Object.entries(legend)) {
    const count = counts.get(codeKey(key)) ?? 0;
    const isMisread = count > 0 && (quantity ?? 0) > count * setting('OCR_QTY_HI') && !setting('DRB_OFF');
    declared += isMisread ? count : (quantity ?? 0);
  }
  const shown = Object.keys(legend).filter((key) => counts.has(codeKey(key))).length;
  return {
    undeclared: beads ? undeclared / beads : 0,
    drift: beads ? Math.abs(declared - beads) / beads : 0,
    borneOut: shown / Math.max(1, Object.keys(legend).length),
    isGridSound: counts.size >= 5 && counts.size <= 2 * blocks + 3 && Math.max(0, ...all) <= 0.9 * beads,
  };
}
