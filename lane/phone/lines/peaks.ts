import { type Stretch, valueAt } from './profiles.ts';

const LINE = 0.5;
const PROMINENCE = 0.035;

/** Places of grid lines, between samples, in ascending order. */
export function findPeaks(line: Float64Array): number[] {
  const peaks: number[] = [];
  for (let i = 1; i < line.length - 1; i++) {
    if (!(line[i] > line[i - 1] && line[i] >= LINE)) continue;
    const start = i;
    while (line[i + 1] === line[i]) i++;
    if (!(line[i + 1] < line[i])) continue;
    const top = Math.floor((start + i) / 2);
    if (line[top] - Math.max(valley(line, top, -1), valley(line, top, 1)) >= PROMINENCE) {
      peaks.push(top + offsetOfTop(line, top));
    }
  }
  return peaks;
}

/** The lowest value on the way from a peak to a higher one or to the end. */
function valley(line: Float64Array, top: number, step: 1 | -1): number {
  let lowest = line[top];
  for (let i = top + step; i >= 0 && i < line.length && line[i] <= line[top]; i += step) {
    lowest = Math.min(lowest, line[i]);
  }
  return lowest;
}

function offsetOfTop(line: Float64Array, top: number): number {
  const [before, at, after] = [line[top - 1], line[top], line[Math.min(top + 1, line.length - 1)]];
  return Math.max(-0.5, Math.min(0.5, (0.5 * (before - after)) / (before - 2 * at + after - 1e-8)));
}

export const within = (peaks: readonly number[], [start, end]: Stretch, margin = 0): number[] =>
  peaks.filter((peak) => peak >= start - margin && peak <= end + margin);

/** One peak a line: of two closer than lines can be, the clearer one. */
export function dedupePeaks(peaks: readonly number[], pitch: number, line: Float64Array): number[] {
  const kept: number[] = [];
  for (const peak of peaks) {
    const last = kept.at(-1);
    if (last === undefined || peak - last >= 0.7 * pitch) kept.push(peak);
    else if (valueAt(line, peak) > valueAt(line, last)) kept[kept.length - 1] = peak;
  }
  return kept;
}

/** Every i/n between 0 and 1 for n up to 6. */
const OFFSETS = [1 / 6, 1 / 5, 1 / 4, 1 / 3, 2 / 5, 1 / 2, 3 / 5, 2 / 3, 3 / 4, 4 / 5, 5 / 6];

/** How much clearer lines are at the teeth of a comb than at any regular place between them; -1 with too few teeth. */
export function combScore(line: Float64Array, pitch: number, phase: number, [start, end]: Stretch): number {
  const first = Math.ceil((start - phase) / pitch);
  const teeth = Math.floor((end - phase) / pitch) - first + 1;
  if (teeth < 3) return -1;
  const meanAt = (offset: number) => {
    let sum = 0;
    for (let k = 0; k < teeth; k++) sum += valueAt(line, (first + k + offset) * pitch + phase);
    return sum / teeth;
  };
  return meanAt(0) - Math.max(...OFFSETS.map(meanAt));
}

/** Where the lines of a comb lie between two places, up to two samples beyond the profile's ends. */
export function combLines(pitch: number, phase: number, [start, end]: Stretch, samples: number): number[] {
  const first = Math.round((start - phase) / pitch);
  const last = Math.round((end - phase) / pitch);
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, k) => (first + k) * pitch + phase).filter(
    (place) => place >= -2 && place <= samples + 2,
  );
}
