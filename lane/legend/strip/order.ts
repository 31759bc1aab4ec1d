import type { EngineContext } from '../../core/context.ts';
import { type Candidate, type GridEvidence, gridBonus, numberIn, printScore } from './assignment.ts';

/** Bars stand in the order of their numbers: gives those of one letter that don't the likeliest numbers that rise. */
export function repairOrder(ctx: EngineContext, bars: readonly Candidate[], grid: GridEvidence): void {
  for (let start = 0, end = 0; start < bars.length; start = end) {
    const letter = bars[start].topLetter;
    while (end < bars.length && bars[end].topLetter === letter) end++;
    const open = bars.slice(start, end).flatMap((bar, i) => (bar.isSure ? [] : [start + i]));
    const isClosed = open.length > 0 && open[open.length - 1] - open[0] === open.length - 1;
    if (open.length < 2 || !isClosed) continue;
    const members = open.map((i) => bars[i]);
    const numbers = members.flatMap(({ code }) => (code ? [numberIn(code)] : []));
    if (numbers.every((number, i) => i === 0 || number > numbers[i - 1])) continue;
    const rising = risingNumbers(members, letter, grid);
    for (const [i, number] of rising?.entries() ?? []) {
      if (!isBetterKept(ctx, members[i], letter + number)) members[i].code = letter + number;
    }
  }
}

function isBetterKept({ setting }: EngineContext, bar: Candidate, code: string): boolean {
  if (!setting('LEG_FAMKEEP') || !bar.code) return false;
  return (printScore(bar, bar.code) ?? 0) - (printScore(bar, code) ?? 0) > setting('LEG_FAMKEEP_M');
}

interface Tail {
  score: number;
  /** The choice of the next bar that goes with it. */
  next: number;
}

/** For each bar one of its likeliest numbers, so that they rise and score best together; null where they can't. */
function risingNumbers(bars: readonly Candidate[], letter: string, grid: GridEvidence): number[] | null {
  // From the last bar on, the best that each choice can lead to. Of equally good ones the first choice stays.
  const tails: Tail[][] = [];
  for (let i = bars.length - 1; i >= 0; i--) {
    const after = i + 1 < bars.length ? { numbers: bars[i + 1].likeliest, tails: tails[0] } : null;
    tails.unshift(
      bars[i].likeliest.map((number) => {
        const own = (printScore(bars[i], letter + number) ?? 0) + gridBonus(bars[i], letter + number, grid);
        if (!after) return { score: own, next: -1 };
        const next = best(after.tails, (choice) => after.numbers[choice] > number);
        return next < 0
          ? { score: Number.NEGATIVE_INFINITY, next }
          : { score: own + after.tails[next].score, next };
      }),
    );
  }
  let choice = best(tails[0], () => true);
  if (choice < 0) return null;
  return bars.map(({ likeliest }, i) => {
    const number = likeliest[choice];
    choice = tails[i][choice].next;
    return number;
  });
}

/** The best allowed choice that leads to the end; -1 where there is none. */
function best(tails: readonly Tail[], isAllowed: (choice: number) => boolean): number {
  let found = -1;
  for (const [choice, { score }] of tails.entries()) {
    if (score > Number.NEGATIVE_INFINITY && isAllowed(choice) && (found < 0 || score > tails[found].score)) {
      found = choice;
    }
  }
  return found;
}
