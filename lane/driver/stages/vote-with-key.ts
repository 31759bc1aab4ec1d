import { countCells, sum, weighCounts } from '../../cells/correct/declared.ts';
import type { PrintedKey } from '../../cells/key-beads.ts';
import { voteByMeanLooks } from '../../cells/learnt-colour-vote.ts';
import { type CellLogits, readMargin } from '../../cells/logits.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { EXPLAINS, explained } from '../../legend/explained.ts';
import type { RunGrid } from '../state.ts';

type Counts = ReadonlyMap<string, number>;

/**
 * A photograph's key can be read where the much smaller codes in its cells can't: knowing it, cells of one colour agree on
 * their code once more.
 */
export async function voteWithKey(model: ModelSession, grid: RunGrid, key: PrintedKey | null): Promise<void> {
  const { asPrinted, logits, codes, colours, loc } = grid;
  if (!key || !asPrinted || !logits || addsUp(key, countCells(codes)) || isPart(key, grid, asPrinted)) return;
  await voteByMeanLooks(model, { codes, logits, medians: colours, gcols: loc.cols }, asPrinted, key);
}

/** Where a key's quantities are those of the grid but for so many, the grid was read right. */
const MAX_ASTRAY = 0.01;
/** Fewer beads with a printed quantity say nothing of the rest. */
const MIN_COUNTED = 0.5;

function addsUp({ named }: PrintedKey, counts: Counts): boolean {
  const quantities = named.flatMap(({ code, quantity }) =>
    quantity === null ? [] : [[code, quantity] as const],
  );
  const { printed, astray } = weighCounts(quantities, counts);
  return printed >= MIN_COUNTED * sum(counts.values()) && astray <= MAX_ASTRAY * printed;
}

/** A code that leads by so much is hardly misread. */
const CLEAR = 5;
/** Fewer clear cells say nothing against a key. */
const ENOUGH = 0.25;

/** Whether most of a key was missed: it lacks codes that can clearly be read in the grid. */
function isPart({ named }: PrintedKey, { codes }: RunGrid, { L, N }: CellLogits): boolean {
  const clear = countCells(codes.map((code, i) => (code && readMargin(L, N, i) >= CLEAR ? code : null)));
  const isKnown = sum(clear.values()) >= ENOUGH * codes.filter(Boolean).length;
  return (
    isKnown &&
    explained(
      named.map(({ code }) => code),
      clear,
    ) < EXPLAINS
  );
}
