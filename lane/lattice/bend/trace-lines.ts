import { likenessAt } from './likeness.ts';

/** By how much a fold shortens or lengthens the cells beyond it at most, as a share of them. */
const MOST_CHANGE = 0.32;
/** What a change of the distance between lines costs, by the pitch, in lines that look just as usual. */
const CHANGE = 4;

/** Lines go on from one row to the next, about as surely as they look like any: at most so far beside, by the pitch. */
const GOES_ON = 0.7;
const NEAR = 0.3;

/**
 * Where a row of cells has its lines, in its whole length at once: of all places whose distances seldom change, those that
 * look most like the usual line. Beyond a fold all distances are others.
 */
export function traceLines(
  edges: Float32Array,
  usual: Float64Array,
  pitch: number,
  beside: readonly number[] = [],
): { lines: number[]; clearness: number } {
  const least = Math.max(2, Math.floor((1 - MOST_CHANGE) * pitch));
  const distances = Math.ceil((1 + MOST_CHANGE) * pitch) - least + 1;
  const size = edges.length;
  const half = Math.floor(usual.length / 2);
  const dearer = CHANGE / pitch;
  const likeness = Float32Array.from({ length: size }, (_, at) =>
    at < half || at + half >= size ? 0 : likenessAt(edges, at - half, usual),
  );
  const near = Math.round(NEAR * pitch);
  for (const line of beside) {
    for (let away = -near; away <= near; away++)
      likeness[line + away] += GOES_ON * (1 - Math.abs(away) / near);
  }
  // For each place and the distance after it: how good the best lines up to there are, and the distance before it.
  const sums = new Float32Array(size * distances);
  const before = new Uint16Array(size * distances);
  const change = (from: number, to: number) => {
    if (sums[from] - dearer <= sums[to]) return;
    sums[to] = sums[from] - dearer;
    before[to] = before[from];
  };
  for (let at = least; at < size; at++) {
    const here = at * distances;
    for (let k = 0; k < distances; k++) {
      // Small distances make room for more lines, which must not count for more.
      const gain = (likeness[at] * (least + k)) / pitch;
      sums[here + k] = (sums[here - (least + k) * distances + k] ?? 0) + gain;
      before[here + k] = k;
    }
    for (let k = 1; k < distances; k++) change(here + k - 1, here + k);
    for (let k = distances - 2; k >= 0; k--) change(here + k + 1, here + k);
  }
  const last = (size - least) * distances;
  const ends = sums.subarray(last);
  const lines: number[] = [];
  const clearness = ends.reduce((a, b) => Math.max(a, b));
  let state = last + ends.indexOf(clearness);
  while (state >= 0) {
    const at = Math.floor(state / distances);
    lines.unshift(at);
    state = (at - least - before[state]) * distances + before[state];
  }
  return { lines, clearness };
}
