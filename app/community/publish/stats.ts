/*
 * Fetches how many uploads the user has in each state and writes the numbers into the creator's
 * page.
 */
import * as v from 'valibot';
import { communityCall } from '../../shell/gateway.ts';
import { readToken } from '../../shell/login.ts';

/**
 * A missing or malformed count becomes 0 without spoiling the others.
 */
const count = v.fallback(v.number(), 0);
const CreatorStats = v.object({ total: count, live: count, pend: count, rej: count, down: count });
const NOTHING: v.InferOutput<typeof CreatorStats> = { total: 0, live: 0, pend: 0, rej: 0, down: 0 };

/** How many uploads the user has, by their state. Unchanged when the cloud doesn't say. */
export async function refreshStats(): Promise<void> {
  if (!(await readToken())) {
    // Zeros replace the figures of an account that has since signed out.
    showStats(NOTHING);
    return;
  }
  const { code, data } = await communityCall('myStats');
  const stats = v.safeParse(CreatorStats, data);
  if (code === 0 && stats.success) showStats(stats.output);
}

function showStats(stats: typeof NOTHING): void {
  for (const [name, value] of Object.entries(stats)) {
    // The keys of `CreatorStats` must match the page's `data-stat` names; a count without a place
    // is skipped.
    const figure = document.querySelector(`#creatorPage [data-stat="${name}"]`);
    if (figure) figure.textContent = String(value);
  }
}
