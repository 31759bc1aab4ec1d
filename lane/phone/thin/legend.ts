/*
 * Turns a chart's legend into one colour per code, and refuses it when those colours can't tell
 * cells apart. The chip strip is found first, then its audit gives quantity pairs and loose code
 * texts, which are merged into one key. That key is handed on only after its size, its number of
 * seen codes and its colour distances have passed.
 */
import { colourDistance } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSessions } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { chipStripFind } from '../../legend/chips/find-strip.ts';
import { keyCode } from '../codes.ts';
import type { Key } from '../key.ts';
import { legendQtyPpAudit } from '../legend/audit.ts';
import type { LegendAudit } from '../legend/types.ts';
import { keyOf } from '../stages/key.ts';

export type ThinKey = Pick<Key, 'colours' | 'declared' | 'unverified'>;

/** The key of a chart whose colours can be told apart; null where its legend is incomplete or has look-alikes. */
export async function readThinKey(
  ctx: EngineContext,
  sessions: ModelSessions,
  image: PixelImage,
  lattice: GridGeometry,
): Promise<ThinKey | null> {
  const strip = chipStripFind(ctx, image, lattice);
  const audit = strip && (await legendQtyPpAudit(ctx, sessions, image, lattice, strip));
  if (!audit || !Object.keys(audit.pairs).length) return null;
  const key = thinKeyOf(audit);
  // Repeated texts count each time, as do those that are a code only after `keyCode`: three such
  // texts against two colours give null.
  const seen = audit.codeToks.filter((text) => MARD.has(keyCode(text) ?? '')).length;
  const colours = [...key.colours.values()];
  const least = ctx.setting('THIN_MINSEP');
  const areApart = colours.every((one, i) =>
    colours.slice(i + 1).every((other) => colourDistance(one, other) >= least),
  );
  return colours.length >= 2 && seen <= colours.length && areApart ? key : null;
}

/** Codes seen without a quantity have their bead's own colour. */
function thinKeyOf({ pairs, codeToks }: LegendAudit): ThinKey {
  const key = keyOf(pairs);
  for (const code of codeToks) {
    const colour = MARD.get(code);
    // A code `keyOf` has placed keeps its entry, and a repeated text adds nothing.
    if (!colour || key.colours.has(code) || key.declared.has(code)) continue;
    key.colours.set(code, colour);
    key.unverified.push(code);
  }
  return key;
}
