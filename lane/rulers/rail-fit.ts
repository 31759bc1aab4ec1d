import { fitLine } from '../math/fit.ts';

/** A number read on a ruler, and where its middle lies along it. */
export interface RulerItem {
  v: number;
  c: number;
}

/** Numbers 1 to N that stand at equal distances: cell v reaches from o + (v - 1) * p to o + v * p. */
export interface RailFit {
  score: number;
  /** Different numbers that fit. */
  n: number;
  N: number;
  minV: number;
  p: number;
  o: number;
  /** How many of the numbers 1 to N were read. */
  cover: number;
}

const NUMBERS_MIN = 8;
const PITCH_MIN = 10;
const PITCH_MAX = 250;

/** Like-looking letters are digits on a ruler; more than three digits are two numbers run together. */
export function parseNum(text: string): number | null {
  const digits = text.replace(/[OoQqDd]/g, '0').replace(/[IiLl]/g, '1');
  const match = /\d{1,3}/.exec(digits);
  return match && Number(match[0]);
}

/** Whether a few of a line's numbers count its cells, which are about `pitch` long if that is known: three of them agree. */
export const isCounting = (items: readonly RulerItem[], pitch: number): boolean =>
  items.some((first, i) =>
    items.slice(i + 1).some((second) => {
      const p = (second.c - first.c) / (second.v - first.v);
      const isExpected = isPitch(p) && (!pitch || Math.abs(p / pitch - 1) < 0.1);
      return isExpected && agreeing(items, p, first.c - (first.v - 0.5) * p).length >= 3;
    }),
  );

const isPitch = (p: number): boolean => p >= PITCH_MIN && p <= PITCH_MAX;

/** The regular row that most numbers agree with; misread ones lie off it. */
export function arithFit(items: readonly RulerItem[]): RailFit | null {
  let best: RailFit | null = null;
  for (const [i, first] of items.entries()) {
    for (const second of items.slice(i + 1)) {
      const p = (second.c - first.c) / (second.v - first.v);
      if (!isPitch(p)) continue;
      const found = agreeing(items, p, first.c - (first.v - 0.5) * p);
      if (found.length < NUMBERS_MIN) continue;
      const values = found.map(({ v }) => v);
      const N = Math.max(...values);
      const score = found.length + found.length / N;
      if (score <= (best?.score ?? 0)) continue;
      const line = fitLine(
        values,
        found.map(({ c }) => c),
      );
      if (!line) continue;
      const { slope, intercept } = line;
      const cover = found.length;
      const minV = Math.min(...values);
      best = { score, n: found.length, N, minV, p: slope, o: intercept + slope / 2, cover };
    }
  }
  return best;
}

/** One item per number: the one closest to where the number should stand. */
function agreeing(items: readonly RulerItem[], p: number, o: number): RulerItem[] {
  const closest = new Map<number, RulerItem>();
  const miss = ({ v, c }: RulerItem) => Math.abs(c - o - (v - 0.5) * p);
  for (const item of items) {
    const known = closest.get(item.v);
    if (miss(item) <= 0.25 * p && (!known || miss(item) < miss(known))) closest.set(item.v, item);
  }
  return [...closest.values()];
}
