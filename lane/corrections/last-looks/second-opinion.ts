/*
 * Puts a second model's reading of small cells into the codes in place, then withdraws part of it.
 * The pitch decides whether the model runs at all and how large its margin must be. Flips are
 * collected first and written together once the batches are done. They are then grouped by new
 * code: groups whose code the key has stay, the others must be large enough and leave printed
 * quantities standing. The number answered is what remains after that.
 */
import { type CellCodes, countCells } from '../../cells/cell-codes.ts';
import { readMargin } from '../../cells/logits.ts';
import { codeOf, scoreInBatches } from '../../cells/model.ts';
import { codeKey } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import { openExtraModel } from '../../core/model-sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import type { CellPatch } from '../../image/types.ts';
import type { LegendState } from '../../legend/legend.ts';
import { groupBy } from '../../math/group.ts';

const BATCH = 512;

interface Flip {
  cell: number;
  from: string;
  to: string;
}

/** Has a model for small print read the beads of charts with small cells again; where it is sure, its code counts. */
export async function readSmallCells(
  ctx: EngineContext,
  { codes, cells, loc }: { codes: CellCodes; cells: readonly CellPatch[]; loc: GridGeometry },
  legend: LegendState,
): Promise<number> {
  const { setting } = ctx;
  const pitch = Math.min(loc.pitchX, loc.pitchY);
  if (!setting('SMALLCELL_2OP') || !(pitch < setting('SMALLCELL_2OP_PITCH'))) return 0;
  const isLarge = pitch >= setting('SMALLCELL_2OP_PITCH_HI');
  // With limits of 24 and 20, a pitch of 22 takes the `_HI` gap, a pitch of 18 the plain one, and
  // 24 or more never gets here.
  const sure = setting(isLarge ? 'SMALLCELL_2OP_GAP_HI' : 'SMALLCELL_2OP_GAP');
  const read = codes.flatMap((code, i) => (code && cells[i] ? [i] : []));
  const model = await openExtraModel(ctx, 'smallCells', setting('SMALLCELL_2OP_MODEL'));
  const flips: Flip[] = [];
  for await (const [cell, scores, j] of scoreInBatches(model, read, (i) => cells[i], BATCH)) {
    const from = codes[cell] as string;
    const to = codeOf(scores, j);
    if (to !== from && readMargin(scores, j) >= sure) flips.push({ cell, from, to });
  }
  for (const { cell, to } of flips) codes[cell] = to;
  return flips.length - takeBackDoubtful(ctx, codes, legend, flips);
}

/** Codes that the key doesn't have must come often, and may not drain one whose printed quantity was met before. */
function takeBackDoubtful(
  { setting }: EngineContext,
  codes: CellCodes,
  { declared, printed, unverified }: LegendState,
  flips: readonly Flip[],
): number {
  const known = new Set(Object.keys(declared ?? {}).map(codeKey));
  const into = [...groupBy(flips, ({ to }) => codeKey(to))].filter(([code]) => !known.has(code));
  const takeBack = (groups: readonly [string, Flip[]][]): number => {
    const undone = groups.flatMap(([, moved]) => moved);
    for (const { cell, from } of undone) codes[cell] = from;
    return undone.length;
  };
  const isFrequent = ([, moved]: [string, Flip[]]) => moved.length >= setting('SMALLCELL_2OP_NEWMIN');
  const rare = takeBack(into.filter((group) => !isFrequent(group)));

  const counts = countCells(codes);
  const kept = setting('SMALLCELL_2OP_NEWQTY');
  // True only if this group's own loss takes a printed code below its share. With 100 declared and
  // a share of 0.9, 85 cells left and 10 lost drain it (95 before), but 3 lost don't: 88 was short
  // already. An undeclared code gives NaN, which fails every comparison.
  const drains = ([, moved]: [string, Flip[]]) =>
    [...groupBy(moved, ({ from }) => codeKey(from))].some(([from, lost]) => {
      const least = kept * (declared?.[from] ?? Number.NaN);
      const count = counts.get(from) ?? 0;
      return kept > 0 && printed.has(from) && count < least && count + lost.length >= least;
    });
  const frequent = into.filter(isFrequent);
  const draining = takeBack(frequent.filter(drains));
  const after = countCells(codes);
  // `drains` still looks at `counts` from before the second withdrawal, so both filters split the
  // groups alike; the quantities entered come from the newer `after`.
  for (const [code] of frequent.filter((group) => !drains(group))) {
    if (!declared) break;
    declared[code] = after.get(code) ?? 0;
    unverified.add(code);
  }
  return rare + draining;
}
