/*
 * Holds the legend's key and the codes read in the grid against each other, and corrects whichever
 * side the other contradicts. The functions change the run's legend and grid in place and return
 * nothing, so each one works on what those before it left behind. Some steps leave a key alone
 * once its quantities no longer come from the chart, while others only need a key to be there.
 */
import { countCells } from '../../cells/cell-codes.ts';
import { cropCode } from '../../cells/crop.ts';
import { codeKey, normCode } from '../../colour/codes.ts';
import { isNearWhite } from '../../colour/shade.ts';
import type { EngineContext } from '../../core/context.ts';
import { anchorColours } from '../../corrections/anchors.ts';
import { keySupport } from '../../corrections/key-support.ts';
import { emptyJunk, sweepLeftovers } from '../../corrections/leftovers.ts';
import { addMissedColours, judgeQuantities, pruneKeys } from '../../corrections/plausible-keys.ts';
import { dropKey, marksOf } from '../../legend/legend.ts';
import type { RecognitionRun } from '../state.ts';
import { colourBars, declaredKey } from './declared-key.ts';

/** Whether the key's quantities are still those of the chart, or were only just replaced by counts. */
const isOwnKey = (run: RecognitionRun): boolean =>
  declaredKey(run) !== null && (run.route === null || run.route === 'legend-sum-guard');

export function doubtQuantities(ctx: EngineContext, run: RecognitionRun): void {
  if (isOwnKey(run)) judgeQuantities(ctx, run.grid.codes, run.legend, run.grid.markedPaper !== null);
}

export function backfill(ctx: EngineContext, run: RecognitionRun): void {
  const { codes, colours } = run.grid;
  if (isOwnKey(run)) addMissedColours(ctx, codes, run.legend, anchorColours(codes, colours));
}

/**
 * Runs without asking isOwnKey, so a key whose quantities were replaced by counts is pruned as
 * well.
 */
export function prune(ctx: EngineContext, { legend, grid }: RecognitionRun): void {
  pruneKeys(ctx, legend, grid.codes);
}

/** Takes codes out of the key that a correction brought and whose cells don't read as them when cut anew. */
export async function proveKeys(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { setting } = ctx;
  const { legend, grid, picture, sessions } = run;
  const { declared, read, blockOf, origins } = legend;
  // Without the set of codes that were read there is no telling which ones a correction brought.
  if (!setting('LEG_GRID_ENS') || !declared || !read) return;
  const exempt = setting('LEG_ENS_EXEMPT').split(',');
  for (const key of Object.keys(declared)) {
    const code = normCode(key);
    const block = code && blockOf?.[code];
    if (!code || read.has(code) || exempt.includes(origins?.get(code) ?? '')) continue;
    const cells = [...grid.codes.keys()].filter((i) => normCode(grid.codes[i] ?? '') === code);
    // Too few cells prove nothing, and a block with a colour of its own speaks for its code: both
    // keep the key.
    if (cells.length < setting('LEG_ENS_MINC') || (block && !isNearWhite(block))) continue;
    try {
      // Spreads the sample over all the cells: with a limit of 12, 30 cells give a step of 3 and
      // so 10 samples.
      const every = Math.max(1, Math.ceil(cells.length / setting('LEG_ENS_MAXC')));
      const some = cells.filter((_, i) => i % every === 0);
      const support = await keySupport(sessions.cell, code, some, (i, shift) =>
        cropCode(picture, grid.loc, i, { shift }),
      );
      if (support < setting('LEG_ENS_SUP')) dropKey(legend, key);
    } catch {
      // A failing model ends the whole check: keys not yet tested stay, and those already dropped
      // stay out.
      return;
    }
  }
}

/** Adds codes that the legend's reader was sure of but found no quantity for, with their number of cells. */
export function addUnquantified({ setting }: EngineContext, run: RecognitionRun): void {
  const { grid, legend } = run;
  const { declared, scan, unverified } = legend;
  const { app, gridSynth } = marksOf(legend);
  const isLate = setting('LEG_NQLATE_GSYN') && gridSynth;
  if (!setting('LEG_NULLQTY') || !declared || app || (colourBars(run) && !isLate)) return;
  const known = new Set(Object.keys(declared).map(codeKey));
  const counts = countCells(grid.codes);
  for (const { code } of scan?.rejNQ ?? []) {
    if (known.has(code)) continue;
    // A code with no cells gets 0. If it is listed twice, the same number is simply written again.
    declared[code] = counts.get(code) ?? 0;
    unverified.add(code);
  }
}

export function tidyGrid(ctx: EngineContext, { grid, legend }: RecognitionRun): void {
  // With no key there is nothing to tell a stray code by, so the grid stays as it was read.
  if (!legend.declared) return;
  sweepLeftovers(ctx, grid, legend.declared);
  emptyJunk(ctx, grid, legend.declared, legend.unverified);
}
