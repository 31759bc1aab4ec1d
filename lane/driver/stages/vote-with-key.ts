import type { PrintedKey } from '../../cells/key-beads.ts';
import { voteByMeanLooks } from '../../cells/learnt-colour-vote.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { RunGrid } from '../state.ts';

/**
 * A photograph's key can be read where the much smaller codes in its cells can't: knowing it, cells of one bead agree on
 * their code once more.
 */
export async function voteWithKey(
  model: ModelSession,
  { asPrinted, logits, codes, colours, loc }: RunGrid,
  key: PrintedKey | null,
): Promise<void> {
  if (!key || !asPrinted) return;
  await voteByMeanLooks(model, { codes, logits, medians: colours, gcols: loc.cols }, asPrinted, key);
}
