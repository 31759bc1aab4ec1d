import type { ModelSession } from '../../core/sessions.ts';
import type { Axis } from '../../geometry/axis.ts';
import type { PixelImage } from '../../image/types.ts';
import { STRIP_ROWS, STRIPS, stripsInput } from './strips.ts';

/** What the line model sees along an axis, summed over its strips, for each sample. */
export interface Profiles {
  line: Float64Array;
  inside: Float64Array;
  /** The grid's frame in the axis' first and second half. */
  frames: readonly [Float64Array, Float64Array];
}

/** A stretch in samples. */
export type Stretch = readonly [start: number, end: number];

const probability = (logit: number): number => 1 / (1 + Math.exp(-logit));

/** Asks the line model. A strip counts by how much of it lies in the grid. */
export async function profilesOf(
  model: ModelSession,
  image: PixelImage,
  axis: Axis,
  samples: number,
): Promise<Profiles> {
  const rgb = { data: stripsInput(image, axis, samples), dims: [STRIPS, 3, STRIP_ROWS, samples] };
  const { logits } = await model.run({ rgb });
  const marks = Float64Array.from(logits.data, probability);
  const channel = (strip: number, which: number) =>
    marks.subarray((strip * 3 + which) * samples, (strip * 3 + which + 1) * samples);
  const insides = Array.from({ length: STRIPS }, (_, strip) => {
    return channel(strip, 1).reduce((sum, value) => sum + value, 0) / samples;
  });
  const most = Math.max(1e-6, ...insides);
  const summed = (which: number) => {
    const sum = new Float64Array(samples);
    for (const [strip, inside] of insides.entries()) {
      for (const [i, value] of channel(strip, which).entries()) sum[i] += (inside / most) * value;
    }
    return sum;
  };
  const frame = summed(2);
  const half = (isWanted: (i: number) => boolean) => frame.map((value, i) => (isWanted(i) ? value : 0));
  return {
    line: summed(0),
    inside: summed(1),
    frames: [half((i) => i < samples / 2), half((i) => i >= samples / 2)],
  };
}

const TAPS = Array.from({ length: 17 }, (_, i) => Math.exp(-((i - 8) ** 2) / 8));
const TAPS_SUM = TAPS.reduce((sum, tap) => sum + tap, 0);

function smooth(profile: Float64Array): Float64Array {
  const last = profile.length - 1;
  const at = (i: number) => {
    const mirrored = i < 0 ? -i - 1 : i > last ? 2 * last + 1 - i : i;
    return profile[Math.max(0, Math.min(last, mirrored))];
  };
  return profile.map((_, i) => TAPS.reduce((sum, tap, k) => sum + tap * at(i + k - 8), 0) / TAPS_SUM);
}

/** The longest stretch that looks like the inside of a grid; all of it when none does. */
export function insideSpan({ inside }: Profiles): Stretch {
  const smoothed = smooth(inside);
  let longest: Stretch | null = null;
  for (let start = 0; start < smoothed.length; start++) {
    if (!(smoothed[start] > 0.5)) continue;
    let end = start;
    while (smoothed[end + 1] > 0.5) end++;
    if (!longest || end - start > longest[1] - longest[0]) longest = [start, end];
    start = end;
  }
  return longest ?? [0, smoothed.length - 1];
}

/** From the clearest frame in the first half to that in the second. */
const frameSpan = ({ frames: [left, right] }: Profiles): Stretch => [centreOfPeak(left), centreOfPeak(right)];

function centreOfPeak(profile: Float64Array): number {
  let highest = 0;
  for (const [i, value] of profile.entries()) if (value > profile[highest]) highest = i;
  let sum = 0;
  let weighted = 0;
  for (let i = Math.max(0, highest - 3); i <= Math.min(profile.length - 1, highest + 3); i++) {
    sum += profile[i];
    weighted += i * profile[i];
  }
  return weighted / Math.max(sum, 1e-8);
}

/** Where the grid begins and ends: at its frame, or where its inside does if no two frames were seen. */
export function gridSpan(profiles: Profiles): Stretch {
  const span = frameSpan(profiles);
  return span[1] - span[0] >= 8 ? span : insideSpan(profiles);
}

/** A profile between its samples; nothing lies beyond its ends. */
export function valueAt(profile: Float64Array, place: number): number {
  if (!(place >= 0 && place <= profile.length - 1)) return 0;
  const first = Math.floor(place);
  const second = Math.min(first + 1, profile.length - 1);
  return profile[first] + (place - first) * (profile[second] - profile[first]);
}
