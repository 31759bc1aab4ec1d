import { readMargin } from '../../cells/logits.ts';
import { normalCodeOf } from '../../cells/model.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { type LargeCellScores, scoreLargeCells } from '../../glyph/hi64.ts';
import type { CellPatch } from '../../image/types.ts';

/** What most of a block's crops read as. */
export interface Winner {
  code: string;
  votes: number;
  /** By how much, on average, its crops preferred it to the next best reading. */
  margin: number;
  /** The votes of the code that came second. */
  rival: number;
}

/** Lets each block's crops vote on its code; null where none of them shows one. */
export async function voteOnCrops(
  ctx: EngineContext,
  model: ModelSession,
  blocks: readonly (readonly CellPatch[])[],
  codeAt: (scores: LargeCellScores, crop: number) => string = normalCodeOf,
): Promise<(Winner | null)[]> {
  const crops = blocks.flat();
  if (!crops.length) return blocks.map(() => null);
  const scores = await scoreLargeCells(ctx, model, crops);
  let crop = 0;
  return blocks.map((own) => {
    const tally = new Map<string, { votes: number; margins: number }>();
    for (const _ of own) {
      const { blank } = scores;
      if (!blank || blank[2 * crop + 1] < blank[2 * crop]) {
        const code = codeAt(scores, crop);
        const { votes, margins } = tally.get(code) ?? { votes: 0, margins: 0 };
        tally.set(code, { votes: votes + 1, margins: margins + readMargin(scores, crop) });
      }
      crop++;
    }
    // Of codes with equally many votes the one voted for first.
    const [first, second] = [...tally].sort(([, a], [, b]) => b.votes - a.votes);
    if (!first) return null;
    const [code, { votes, margins }] = first;
    return { code, votes, margin: margins / votes, rival: second?.[1].votes ?? 0 };
  });
}
