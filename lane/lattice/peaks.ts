import type { AxisLattice } from '../geometry/axis.ts';
import { fitLine } from '../math/fit.ts';
import { fold, gaps, mean, median, rint } from '../math/numeric.ts';
import { logistic } from './profiles.ts';

export interface PeakLattice {
  pitch: number;
  phase: number;
  nPeaks: number;
  /** How regular the gaps are, times how sure the model is of the peaks. */
  conf: number;
}

/** The lattice that a profile model's raw answer shows by the gaps between its peaks, in samples. */
export function axisE(raw: Float32Array): PeakLattice | null {
  const prob = new Float64Array(raw).map(logistic);
  const peaks = findPeaks(prob);
  if (peaks.length < 2) return null;
  const places = peaks.map((i) => summit(prob, i)).sort((a, b) => a - b);

  const between = gaps(places);
  const pitch = typicalGap(between);
  if (!(pitch > 0)) return null;
  const regular = between.filter((gap) => Math.abs(gap - pitch) / pitch <= 0.04).length / between.length;
  const conf = regular * mean(peaks.map((i) => prob[i]));

  const refined = places.length >= 4 ? refitPlaces(places, pitch) : null;
  if (refined) return { pitch: refined[0], phase: refined[1], nPeaks: peaks.length, conf };
  return { pitch, phase: median(places.map((place) => fold(place, pitch))), nPeaks: peaks.length, conf };
}

/** Samples not below their neighbours that stand out; every sample of a flat top counts. */
function findPeaks(prob: Float64Array): number[] {
  const threshold = Math.max(0.3, 0.5 * percentile95(prob));
  const peaks: number[] = [];
  for (let i = 0; i < prob.length; i++) {
    const left = i > 0 ? prob[i - 1] : 0;
    const right = i < prob.length - 1 ? prob[i + 1] : 0;
    if (prob[i] >= threshold && prob[i] >= left && prob[i] >= right) peaks.push(i);
  }
  return peaks;
}

function percentile95(values: Float64Array): number {
  const sorted = values.slice().sort();
  const at = 0.95 * (sorted.length - 1);
  const lower = sorted[Math.floor(at)];
  return lower + (sorted[Math.ceil(at)] - lower) * (at % 1);
}

/** The top of the parabola through a peak and its neighbours. */
function summit(prob: Float64Array, i: number): number {
  if (i === 0 || i === prob.length - 1) return i;
  const bend = prob[i - 1] - 2 * prob[i] + prob[i + 1];
  if (Math.abs(bend) < 1e-9) return i;
  return i + Math.max(-1, Math.min(1, (prob[i - 1] - prob[i + 1]) / 2 / bend));
}

/** The median gap, taken again without the gaps that span a missed line or a doubled one. */
function typicalGap(between: number[]): number {
  const first = median(between);
  const near = median(between.filter((gap) => gap >= 0.5 * first && gap <= 1.5 * first));
  return near > 0 ? near : first;
}

/** Least squares over all places, leaving out those that lie off the lattice; null when it contradicts the gaps. */
function refitPlaces(places: number[], gap: number): AxisLattice | null {
  let pitch = gap;
  let origin = places[0];
  let lines = places;
  for (let pass = 0; pass < 4; pass++) {
    const indices = lines.map((place) => rint((place - origin) / pitch));
    const fit = fitLine(indices, lines);
    if (!fit || fit.slope <= 0) break;
    const close = lines.filter(
      (place, i) => Math.abs(place - (indices[i] * fit.slope + fit.intercept)) <= 0.35 * fit.slope,
    );
    if (close.length < Math.max(4, 0.6 * lines.length)) break;
    const settled = close.length === lines.length;
    pitch = fit.slope;
    origin = fit.intercept;
    lines = close;
    if (settled) break;
  }
  if (Math.abs(pitch / gap - 1) > 0.08) return null;
  const squares = lines.map((place) => (place - origin - rint((place - origin) / pitch) * pitch) ** 2);
  return Math.sqrt(mean(squares)) <= 0.25 * pitch ? [pitch, fold(origin, pitch)] : null;
}
