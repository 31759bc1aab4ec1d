import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import { addMissed } from '../cells/own-key.ts';
import { beadCode, keyCode } from '../codes.ts';
import { emptyKey, type Key } from '../key.ts';
import type { LegendAudit } from '../legend/types.ts';
import { decline, isOverBudget } from '../progress.ts';
import type { PhoneRun } from '../state.ts';

/** Makes the chart's key of its legend, or of its cells where it has none. */
export function settleKey(ctx: EngineContext, run: PhoneRun): void {
  const { legend, beads } = run;
  const key = keyOf(legend?.pairs ?? {});
  if (beads) addMissed(key, beads);
  if (ctx.setting('LEG_TITLE_DEFICIT')) fillLastQuantity(key, run);
  key.sum = sumOf(key);
  run.key = key;
  const flaw = flawOf(run) ?? (isOverBudget(ctx, run) ? '图例段超时' : null);
  if (flaw) decline(ctx, run, flaw);
}

function flawOf({ key, title, options, sessions, legend, beads }: PhoneRun): string | null {
  const { size } = key.codes;
  // A heart may be all red, but a legend of which one code was read has more.
  if (size < (beads ? 1 : 2)) return '键集不足';
  // Quantities such as "×85" are read as codes, too, but no bead has them.
  const seen = new Set([...key.codes, ...(legend?.codeToks ?? []).flatMap((text) => beadCode(text) ?? [])])
    .size;
  // Whoever gets only lattice and key can still ask a person about cells without a code.
  if (!options.prepareOnly) return !sessions.cell && seen > size ? `图例不完整 码证${seen}>键${size}` : null;
  if (!title || key.unverified.length) return null;
  if (title.colors && size > title.colors) return `prepare图例键集超标题 ${size}>${title.colors}`;
  key.isSuspect = key.sum > title.total;
  return null;
}

/** Codes, quantities and colours of a legend; a later entry of the same code replaces an earlier one. */
export function keyOf(pairs: LegendAudit['pairs']): Key {
  const key = emptyKey();
  for (const [name, { qty, swA, sw }] of Object.entries(pairs)) {
    const code = keyCode(name);
    if (!code) continue;
    key.codes.add(code);
    if (qty && qty > 0) key.declared.set(code, qty);
    else key.unverified.push(code);
    const colour = swA ?? sw ?? MARD.get(code);
    if (colour) key.colours.set(code, colour);
  }
  return key;
}

const sumOf = ({ declared }: Key): number => [...declared.values()].reduce((sum, qty) => sum + qty, 0);

/** A single missing quantity is what the others leave of the title's beads. */
function fillLastQuantity(key: Key, { title }: PhoneRun): void {
  if (!title?.colors || key.codes.size !== title.colors || key.unverified.length !== 1) return;
  const read = sumOf(key);
  const rest = title.total - read;
  if (rest <= 0 || read <= 0) return;
  key.declared.set(key.unverified[0], rest);
  key.unverified = [];
}
