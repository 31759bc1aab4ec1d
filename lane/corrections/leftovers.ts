import { bucketsOf, nearestBucket } from '../cells/buckets.ts';
import { countCells } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import type { EngineContext } from '../core/context.ts';
import type { Legend } from '../legend/legend.ts';
import { insists, jointScore, modelCode, modelCodes } from './print-scores.ts';
import { quantitiesOf } from './quantities.ts';
import { bestDeclared, type ReadCells } from './redecode.ts';

const MIN_CELLS = 3;
const EXPLAINED = 0.6;
/** With more cells than this to dissolve, or this share of all, the key is what's wrong. */
const MANY_CELLS = 200;
const MANY = 0.08;

/**
 * Gives the cells of small codes outside the key to the declared codes that have their colour, when that explains most
 * of a code's cells; the others are emptied.
 */
export function sweepLeftovers(
  ctx: EngineContext,
  { codes, colours, logits }: ReadCells,
  legend: Legend,
): void {
  const { setting } = ctx;
  if (!setting('LEG_SWEEP')) return;
  const declared = quantitiesOf(legend);
  const buckets = bucketsOf(codes, colours);
  const reach = setting('LEG_SWEEP_CD');
  const homeOf = (i: number, own: string): string | null => {
    const { nearest, apart } = nearestBucket(buckets, colours[i], ({ code }) => declared.has(code));
    return nearest && apart <= reach && !insists(ctx, logits, i, own, nearest.code) ? nearest.code : null;
  };
  const moves = [...buckets.values()].flatMap(({ code, cells }) => {
    if (declared.has(code) || cells.length < MIN_CELLS || cells.length > setting('LEG_SWEEP_MAX')) return [];
    const homes = cells.map((i) => [i, homeOf(i, code)] as const);
    return homes.filter(([, home]) => home).length >= EXPLAINED * cells.length ? homes : [];
  });
  const before = countCells(codes);
  const beads = codes.filter(Boolean).length;
  if (!moves.length || moves.length > Math.max(MANY_CELLS, MANY * beads)) return;
  for (const [i, home] of moves) codes[i] = home;

  // A quantity that was the number of cells was counted, and follows them.
  const after = countCells(codes);
  for (const key of Object.keys(legend)) {
    const count = after.get(codeKey(key));
    if (count && legend[key] === (before.get(codeKey(key)) ?? 0)) legend[key] = count;
  }
}

/**
 * Empties the cells of codes that hardly occur and that the key doesn't know, unless their print fits none of the key's
 * codes nearly as well: a key may have been read in part.
 */
export function emptyJunk(
  { setting }: EngineContext,
  { codes, logits }: ReadCells,
  legend: Legend,
  spared: ReadonlySet<string>,
): void {
  if (!setting('LEG_GRID_JUNK')) return;
  const known = quantitiesOf(legend);
  const declared = modelCodes(known.keys());
  const counts = countCells(codes);
  for (const [i, code] of codes.entries()) {
    const key = code && codeKey(code);
    if (!key || known.has(key) || spared.has(key) || (counts.get(key) ?? 0) > setting('LEG_GJ_MAX')) continue;
    const own = modelCode(key);
    const lead = own && logits ? jointScore(logits, i, own) - bestDeclared(logits, i, declared).score : 0;
    if (lead <= setting('CD_APPEAL_MARGIN')) codes[i] = null;
  }
}
