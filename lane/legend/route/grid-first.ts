import { codeKey } from '../../colour/codes.ts';
import { hueApart } from '../../colour/hue.ts';
import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import { isNearWhite } from '../../colour/shade.ts';
import type { EngineContext } from '../../core/context.ts';
import type { Legend } from '../legend.ts';
import type { GridStats } from '../scan/grid-colours.ts';

/** A key that holds no more beads of a colour may well miss in the grid. */
const FEW = 8;
const MIN_KEYS = 5;
/** A bead's colour is that of a block from here down. */
const SAME = 40;
const SHADOW = 36;

/** What is known of a chart's key when the grid has to define it. */
export interface KeyEvidence {
  /** The legend as read. */
  read: Legend;
  /** The colours of its blocks. */
  blockOf: Readonly<Record<string, Rgb>> | null;
  stats: GridStats;
  /** The colours of the grid's rare codes where they had to be looked for beside the print; none on other charts. */
  vivid: ReadonlyMap<string, Rgb> | null;
}

/** A key of the grid's own codes and counts, with those rare codes that the legend's blocks bear out; null for too few. */
export function gridFirstKey(ctx: EngineContext, evidence: KeyEvidence): Record<string, number> | null {
  const { read, blockOf, stats } = evidence;
  const key: Record<string, number> = {};
  const declared = new Set(Object.keys(read).map(codeKey));
  for (const [code, count] of stats.counts) {
    if (declared.has(code) || !isForeign(ctx, stats.anchors.get(code), code, count)) key[code] = count;
  }
  for (const [code, count] of stats.rareCounts) if (isBorneOut(evidence, code)) key[code] = count;
  for (const [name, quantity] of Object.entries(read)) {
    const block = blockOf?.[name];
    if (!(codeKey(name) in key) && (quantity ?? 0) <= FEW && block && !isNearWhite(block)) {
      key[codeKey(name)] = quantity ?? 0;
    }
  }
  return Object.keys(key).length < MIN_KEYS ? null : withoutNoise(key, read, stats);
}

/** A code that the legend doesn't have and whose beads have another colour altogether was misread in the grid. */
function isForeign(
  { setting }: EngineContext,
  colour: Rgb | undefined,
  code: string,
  count: number,
): boolean {
  const apart = colour && setting('LEG_ROUTE_PSELF') ? hueApart(colour, code) : null;
  if (apart === null) return false;
  return apart > setting('LEG_RP_DH1') || (apart > setting('LEG_RP_DH2') && count >= setting('LEG_RP_N2'));
}

/** Whether a rare code of the grid has the colour of a block, and isn't just a misread bead of a frequent one. */
function isBorneOut({ read, blockOf, stats, vivid }: KeyEvidence, code: string): boolean {
  const colourOf = (name: string) => {
    const block = blockOf?.[name];
    return block && !isNearWhite(block) ? [block] : [];
  };
  const isShown = (name: string) => stats.counts.has(codeKey(name));
  const names = Object.keys(read).filter((name) => isShown(name) || (read[name] ?? 0) <= FEW);
  const blocks = names.flatMap(colourOf);
  if (!blocks.length) return true;
  const colour = vivid?.get(code) ?? stats.rareColours.get(code);
  if (!colour) return false;
  const isNear = (other: Rgb, distance: number) => colourDistance(colour, other) <= distance;
  if (!blocks.some((block) => isNear(block, SAME)) && !(vivid && hasOwnHue(colour, code))) return false;
  const own = blockOf?.[code];
  if (own && isNear(own, SAME)) return true;
  return !names.filter(isShown).some((name) => colourOf(name).some((block) => isNear(block, SHADOW)));
}

function hasOwnHue(colour: Rgb, code: string): boolean {
  const bead = MARD.get(code);
  const apart = bead && !isNearWhite(bead) ? hueApart(colour, code) : null;
  return apart !== null && apart <= 30;
}

/** Leaves out codes of a few beads whose letter the legend doesn't even have. */
function withoutNoise(
  key: Record<string, number>,
  read: Legend,
  { rareCounts }: GridStats,
): Record<string, number> {
  const letters = new Set(Object.keys(read).map(([letter]) => letter));
  return Object.fromEntries(
    Object.entries(key).filter(
      ([code, count]) => count > 5 || (read[code] ?? 0) > 0 || letters.has(code[0]) || rareCounts.has(code),
    ),
  );
}
