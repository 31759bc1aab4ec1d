/*
 * Settles the key and the grid's codes against each other by colours and counts, working in place
 * on run.grid and run.legend. Corrections that may alter quantities run inside changingQuantities,
 * which takes altered ones out of legend.printed; guardSum writes directly, as it touches no
 * printed code. Once guardSum has set run.route, sweepPhantoms and crossValidate stand aside.
 */
import { countCells } from '../../cells/cell-codes.ts';
import { codeKey } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { type Arbitrated, mergeByColour, passQuantities } from '../../corrections/arbitrate.ts';
import { moveMinorities } from '../../corrections/cross-validate.ts';
import { dissolvePhantoms } from '../../corrections/phantom.ts';
import { recountWithinKey } from '../../corrections/recount.ts';
import { type LegendState, marksOf } from '../../legend/legend.ts';
import { sum } from '../../math/numeric.ts';
import type { RecognitionRun } from '../state.ts';
import { borneOutCodes, changingQuantities, colourBars, declaredKey } from './declared-key.ts';

export function recountByColour(ctx: EngineContext, run: RecognitionRun) {
  const { grid, legend } = run;
  const { routedSynth } = marksOf(legend);
  // Applies to charts with colour bars only, and not to a key counted from a specialist's reading
  // when the setting excludes those.
  if (!colourBars(run) || !legend.declared || (routedSynth && ctx.setting('RCOUNT_SYNTH_SKIP'))) return null;
  const { declared } = legend;
  const found = changingQuantities(run, () => recountWithinKey(ctx, grid.codes, declared, grid.colours));
  return found?.moved ? found : null;
}

/** The codes that the key's reader named with a quantity. */
function readItems(legend: LegendState): Set<string> {
  // A code counts only if a digit follows its colon: "A1:40 B2:?" gives A1 alone, and a text
  // without such pairs gives an empty set.
  const { items = '' } = marksOf(legend);
  return new Set([...items.matchAll(/([A-Z]\d+):\d/g)].map(([, code]) => code));
}

/** A photographed bead hasn't the palette's colour: what the cells agreed on there is no phantom, and nothing to settle. */
export const showsPalette = ({ picture }: RecognitionRun): boolean => picture.taken === null;

export function sweepPhantoms(ctx: EngineContext, run: RecognitionRun) {
  const { grid, legend } = run;
  const key = declaredKey(run);
  if (!key || run.route || !showsPalette(run)) return null;
  const endorsed = colourBars(run)?.endorsed;
  // The key is legend.declared itself, so its old quantities must be copied before the correction
  // can drop any.
  const before = { ...key };
  const swept = changingQuantities(run, () => dissolvePhantoms(ctx, grid, key, legend.trusted, endorsed));
  if (ctx.setting('LEG_PHKEEP')) {
    const read = readItems(legend);
    // A dropped code that the reader had named with a quantity gets that quantity back. This
    // happens after changingQuantities has compared, so the code doesn't return to legend.printed.
    for (const code of swept?.dropped ?? []) if (code in before && read.has(code)) key[code] = before[code];
  }
  for (const code of swept?.toUnverified ?? []) legend.unverified.add(code);
  return swept?.moved ? swept : null;
}

export function crossValidate(ctx: EngineContext, run: RecognitionRun) {
  const { grid, legend } = run;
  const key = declaredKey(run);
  if (!key || run.route || !legend.blockOf) return null;
  const { blockOf, trusted } = legend;
  return changingQuantities(run, () => moveMinorities(ctx, grid, key, blockOf, trusted));
}

/** Quantities not surely read that declare far more beads than there are were misread: the grid's counts replace them. */
export function guardSum({ setting }: EngineContext, run: RecognitionRun): void {
  const key = declaredKey(run);
  const { printed, unverified } = run.legend;
  const counts = countCells(run.grid.codes);
  const beads = sum(counts.values());
  if (!key || !beads || setting('LSG_OFF')) return;
  const doubtful = Object.keys(key).filter((code) => !printed.has(codeKey(code)));
  if (sum(doubtful.map((code) => key[code])) <= setting('LEGEND_SUM_MAX') * beads) return;
  for (const code of doubtful) {
    // A code without beads stays in the key with 0.
    key[code] = counts.get(codeKey(code)) ?? 0;
    unverified.add(codeKey(code));
  }
  // A route set earlier is kept; matchInk and alignCounts also stop at any route.
  run.route ??= 'legend-sum-guard';
  marksOf(run.legend).sumGuard = true;
}

export function arbitrate(ctx: EngineContext, run: RecognitionRun) {
  const { grid, legend } = run;
  const { declared, trusted } = legend;
  if (!declared || !showsPalette(run)) return null;
  // Merging works on grid.codes itself, so a failure halfway could leave it partly changed. The
  // copy lets the stage end as if it hadn't run.
  const before = [...grid.codes];
  let found: Arbitrated | null;
  try {
    found = mergeByColour(ctx, grid.codes, declared, grid.colours, borneOutCodes(run));
  } catch {
    grid.codes = before;
    return null;
  }
  // Quantities follow only after a merge that succeeded.
  if (found) changingQuantities(run, () => passQuantities(declared, found, trusted));
  return found;
}
