import { fitLine } from '../math/fit.ts';

/** A number read on a ruler, and where its middle lies along it. */
export interface RulerItem {
  value: number;
  place: number;
}

/** Numbers 1 to N that stand at equal distances: cell v reaches from o + (v - 1) * p to o + v * p. */
export interface RailFit {
  score: number;
  /** The largest number: how many cells the ruler has. */
  count: number;
  least: number;
  pitch: number;
  origin: number;
  /** How many of its numbers were read. */
  cover: number;
}

const NUMBERS_MIN = 8;
const PITCH_MIN = 10;
const PITCH_MAX = 250;

/** Like-looking letters are digits on a ruler; more than three digits are two numbers run together. */
export function numberOnRuler(text: string): number | null {
  const digits = text.replace(/[OoQqDd]/g, '0').replace(/[IiLl]/g, '1');
  const match = /\d{1,3}/.exec(digits);
  return match && Number(match[0]);
}

/** Whether a few of a line's numbers count its cells, which are about `pitch` long if that is known: three of them agree. */
export const isCounting = (items: readonly RulerItem[], pitch: number): boolean =>
  items.some((first, i) =>
    items.slice(i + 1).some((second) => {
      const found = pitchBetween(first, second);
      const isExpected = isPitch(found) && (!pitch || Math.abs(found / pitch - 1) < 0.1);
      return isExpected && agreeing(items, found, first.place - (first.value - 0.5) * found).length >= 3;
    }),
  );

const pitchBetween = (first: RulerItem, second: RulerItem): number =>
  (second.place - first.place) / (second.value - first.value);

const isPitch = (length: number): boolean => length >= PITCH_MIN && length <= PITCH_MAX;

/** The regular row that most numbers agree with; misread ones lie off it. */
export function arithFit(items: readonly RulerItem[]): RailFit | null {
  let best: RailFit | null = null;
  for (const [i, first] of items.entries()) {
    for (const second of items.slice(i + 1)) {
      const pitch = pitchBetween(first, second);
      if (!isPitch(pitch)) continue;
      const found = agreeing(items, pitch, first.place - (first.value - 0.5) * pitch);
      if (found.length < NUMBERS_MIN) continue;
      const values = found.map(({ value }) => value);
      const count = Math.max(...values);
      const score = found.length + found.length / count;
      if (score <= (best?.score ?? 0)) continue;
      const line = fitLine(
        values,
        found.map(({ place }) => place),
      );
      if (!line) continue;
      const { slope, intercept } = line;
      best = {
        score,
        count,
        least: Math.min(...values),
        pitch: slope,
        origin: intercept + slope / 2,
        cover: found.length,
      };
    }
  }
  return best;
}

/** One item per number: the one closest to where the number should stand. */
function agreeing(items: readonly RulerItem[], pitch: number, origin: number): RulerItem[] {
  const closest = new Map<number, RulerItem>();
  const miss = ({ value, place }: RulerItem) => Math.abs(place - origin - (value - 0.5) * pitch);
  for (const item of items) {
    const known = closest.get(item.value);
    if (miss(item) <= 0.25 * pitch && (!known || miss(item) < miss(known))) closest.set(item.value, item);
  }
  return [...closest.values()];
}
