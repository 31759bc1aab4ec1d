/*
 * Gives a run a key from the chips under its grid when fewer than three codes are declared so far.
 * The chips are read with the grid's own counts at hand, then refused chips may claim cells of the
 * grid, and the result replaces the legend. Nothing is written to the run before the chips have
 * made a legend.
 */
import { countCells } from '../../cells/cell-codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { readCodedStrip } from '../../legend/chips/bottom-strip.ts';
import { cellsOfChip } from '../../legend/chips/rescue.ts';
import { legendOfStrip } from '../../legend/chips/strip-legend.ts';
import { replaceLegend } from '../changes.ts';
import type { RecognitionRun } from '../state.ts';

const FEWEST_KEYS = 3;

/** Reads the key off the colour chips under the grid, when nothing else on the page gave one. */
export async function bottomStrip(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { grid, legend, sessions, marks } = run;
  const hasKey = Object.keys(legend.declared ?? {}).length >= FEWEST_KEYS;
  if (!ctx.setting('LEG_BSTRIP') || !grid.chips || !sessions.cellLegendNew || marks.legendRows || hasKey)
    return;
  // A chart can do without this reading: it then gets a key of its counts.
  await readStrip(ctx, run).catch(() => {});
}

async function readStrip(ctx: EngineContext, run: RecognitionRun): Promise<void> {
  const { grid, legend, sessions, picture } = run;
  if (!grid.chips) return;
  const counts = countCells(grid.codes);
  const models = { code: sessions.cellLegendNew, digit: sessions.chipDigit ?? sessions.appQtyApp };
  const { chips, refused } = await readCodedStrip(ctx, picture, grid.chips, models, counts);
  const found = legendOfStrip(chips, counts);
  if (!found) return;
  const { declared, printed } = found;
  legend.printed = printed;
  // A quantity that wasn't printed stays in the key, but marked as unverified.
  for (const code of Object.keys(declared)) if (!printed.has(code)) legend.unverified.add(code);
  for (const chip of ctx.setting('BSTRIP_RESCUE') ? refused : []) {
    // A code already declared claims no cells; that also holds for a second refused chip with the
    // same code, as the first one declared it.
    const cells = chip.code in declared ? [] : cellsOfChip(ctx, chip, grid.codes, grid.colours);
    if (!cells.length) continue;
    for (const cell of cells) grid.codes[cell] = chip.code;
    // The quantity is the number of cells just recoloured: 12 claimed cells declare 12, unverified
    // because nothing printed says so.
    declared[chip.code] = cells.length;
    legend.unverified.add(chip.code);
  }
  // Listed after the rescue, so that `nc` and `items` include the rescued codes.
  const items = Object.entries(declared).map(([code, quantity]) => `${code}:${quantity}`);
  replaceLegend(run, declared, { nc: items.length, items: items.join(' '), route: 'bottom-strip' });
}
