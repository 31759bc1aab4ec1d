/** Neighbouring indexes, both ends included. */
export type Run = [first: number, last: number];

/** The longest stretches of neighbours that `belong`, in their order. */
export function runsOf(values: ArrayLike<number>, belongs: (value: number) => boolean): Run[] {
  const runs: Run[] = [];
  for (let i = 0; i < values.length; i++) {
    if (!belongs(values[i])) continue;
    const run = runs[runs.length - 1];
    if (run && run[1] === i - 1) run[1] = i;
    else runs.push([i, i]);
  }
  return runs;
}

/** Joins runs that start at most `reach` after the one before them ends. */
export function mergedRuns(runs: readonly Run[], reach: number): Run[] {
  const joined: Run[] = [];
  for (const [first, last] of runs) {
    const before = joined[joined.length - 1];
    if (before && first - before[1] <= reach) before[1] = last;
    else joined.push([first, last]);
  }
  return joined;
}

export const runLength = ([first, last]: Run): number => last - first + 1;
