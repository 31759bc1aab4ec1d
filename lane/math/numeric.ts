type Numbers = ArrayLike<number>;

/** The nearest whole number, halves to the even neighbour: cell boxes shift by a pixel under any other rule. */
export function rint(value: number): number {
  const floor = Math.floor(value);
  const rest = value - floor;
  if (rest !== 0.5) return rest < 0.5 ? floor : floor + 1;
  return floor % 2 === 0 ? floor : floor + 1;
}

/** `value` brought into [0, period). */
export function fold(value: number, period: number): number {
  const rest = value % period;
  return rest < 0 ? rest + period : rest;
}

/** How far two phases of one lattice lie apart, the short way round. */
export function phaseDistance(first: number, second: number, period: number): number {
  const distance = Math.abs(first - second) % period;
  return Math.min(distance, period - distance);
}

const ascending = (list: Numbers): Float64Array => new Float64Array(list).sort();

/** The distances between neighbours of an ascending list. */
export const gaps = (places: readonly number[]): number[] =>
  places.slice(1).map((place, i) => place - places[i]);

export function mean(list: Numbers): number {
  let sum = 0;
  for (let i = 0; i < list.length; i++) sum += list[i];
  return sum / list.length;
}

/** The middle value, or the mean of the two middle ones; not-a-number for an empty list. */
export function median(list: Numbers): number {
  const sorted = ascending(list);
  const middle = sorted.length >> 1;
  return sorted.length % 2 ? sorted[middle] : (sorted[middle - 1] + sorted[middle]) / 2;
}

/** The value that a share of all others, less than 1, are below; 0 for an empty list. */
export const quantile = (list: Numbers, share: number): number =>
  list.length ? ranked(list, Math.floor(share * list.length)) : 0;

/** The middle value, of two middle ones the larger; 0 for an empty list. */
export const upperMedian = (list: Numbers): number => quantile(list, 0.5);

const MANY = 2000;
const BUCKETS = 1000;

/** The value with `rank` others below it. Pictures have too many values to sort them all. */
function ranked(numbers: Numbers, rank: number): number {
  if (numbers.length < MANY) return ascending(numbers)[rank];
  // One kind of list is walked several times as fast as any kind.
  const list = new Float64Array(numbers);
  let [least, most] = [list[0], list[0]];
  for (let i = 0; i < list.length; i++) {
    if (list[i] < least) least = list[i];
    else if (list[i] > most) most = list[i];
  }
  if (least === most) return least;
  const scale = (BUCKETS - 1) / (most - least);
  const counts = new Uint32Array(BUCKETS);
  for (let i = 0; i < list.length; i++) counts[Math.floor((list[i] - least) * scale)]++;
  let bucket = 0;
  let below = 0;
  while (below + counts[bucket] <= rank) below += counts[bucket++];
  const near = new Float64Array(counts[bucket]);
  for (let i = 0, to = 0; i < list.length; i++) {
    if (Math.floor((list[i] - least) * scale) === bucket) near[to++] = list[i];
  }
  return ranked(near, rank - below);
}

/** The centres of the runs of samples at or above `threshold`, from left to right. */
export function segments(profile: Numbers, threshold: number): number[] {
  const centres: number[] = [];
  let start = -1;
  for (let i = 0; i <= profile.length; i++) {
    const on = i < profile.length && profile[i] >= threshold;
    if (on && start < 0) start = i;
    else if (!on && start >= 0) {
      centres.push((start + i - 1) / 2);
      start = -1;
    }
  }
  return centres;
}

/** `start`, `start + step` … short of `stop`; each computed from its index, so that no error adds up. */
export function arangeCount(start: number, stop: number, step: number): number[] {
  const count = Math.max(0, Math.ceil((stop - start) / step));
  return Array.from({ length: count }, (_, i) => start + i * step);
}

const LINE_REACH = [-0.6, -0.3, 0, 0.3, 0.6];
const LINE_MIN = 0.3;

/** The share of predicted line positions at which `profile` has a peak. `pitch` must be above 0. */
export function lineHitScore(profile: Numbers, pitch: number, phase: number): number {
  let hits = 0;
  let predictions = 0;
  for (let x = phase; x < profile.length; x += pitch) {
    predictions++;
    for (const offset of LINE_REACH) {
      // A sample outside the profile is undefined, and compares as false.
      if (profile[Math.round(x + offset)] >= LINE_MIN) {
        hits++;
        break;
      }
    }
  }
  return predictions ? hits / predictions : 0;
}

/** The phase that puts the most lines of a given pitch on peaks, with its score; the first one on ties. */
export function bestPhaseOn(profile: Numbers, pitch: number): [score: number, phase: number] {
  const step = Math.max(0.05, pitch / 512);
  let best: [number, number] = [-1, 0];
  for (let phase = 0; phase < pitch; phase += step) {
    const score = lineHitScore(profile, pitch, phase);
    if (score > best[0]) best = [score, phase];
  }
  return best;
}

/** Each place with what lies around it, the less the further. */
export function blurred(values: Float32Array, reach: number): Float32Array {
  const most = Math.floor(reach);
  return values.map((_, at) => {
    let sum = 0;
    for (let away = -most; away <= most; away++)
      sum += (values[at + away] ?? 0) * (1 - Math.abs(away) / (reach + 1));
    return sum;
  });
}

/** How far a value lies beyond both others; 0 between them. */
export function differenceFromBoth(value: number, one: number, other: number): number {
  const [a, b] = [value - one, value - other];
  if (a * b <= 0) return 0;
  return Math.abs(a) < Math.abs(b) ? a : b;
}

/** What is missing counts as 0. */
export const sum = (numbers: Iterable<number | null>): number => {
  let total = 0;
  for (const value of numbers) total += value ?? 0;
  return total;
};
