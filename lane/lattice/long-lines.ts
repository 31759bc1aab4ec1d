import { type Axis, strides } from '../geometry/axis.ts';
import { fitLine, type Line } from '../math/fit.ts';
import { upperMedian } from '../math/numeric.ts';

/** What a chart's long straight edges say of one axis. */
export interface LineLattice {
  pitch: number;
  /** Where the first and the last line lie, and how many cells between them. */
  first: number;
  last: number;
  cells: number;
  /** Lines found where the lattice has one. */
  matched: number;
}

interface Place {
  line: number;
  place: number;
}

interface Fit {
  line: Line;
  places: Place[];
  quality: number;
}

/** Strokes of text and watermarks are shorter. */
const RUN_MIN = 60;
const LINES_MIN = 6;
const GAP_MIN = 12;
const GAP_MAX = 200;
const PITCHES = 5;
const ANCHORS = 8;
const REACH = 0.3;

/** Measures a lattice on long straight edges alone, without a model; null where there are too few of them. */
export function measureLongLines(luma: Float64Array, w: number, h: number, axis: Axis): LineLattice | null {
  const profile = smooth(longestRuns(luma, w, h, axis));
  const peaks = findPeaks(profile);
  if (peaks.length < LINES_MIN) return null;
  const anchors = [...peaks].sort((a, b) => profile[b] - profile[a]).slice(0, ANCHORS);
  const fits = commonGaps(peaks).flatMap((pitch) =>
    anchors.flatMap((anchor) => fitFrom(profile, peaks, anchor, pitch) ?? []),
  );
  if (!fits.length) return null;
  // Edges of glyphs line up by chance, but never across the whole chart.
  const clearest = Math.max(...fits.map(({ quality }) => quality));
  const { line, places } = fits
    .filter(({ quality }) => quality >= 0.7 * clearest)
    .reduce((best, fit) => (fit.places.length > best.places.length ? fit : best));
  const cells = places.map(({ line }) => line);
  const [from, to] = [Math.min(...cells), Math.max(...cells)];
  const at = (k: number) => line.intercept + k * line.slope;
  return { pitch: line.slope, first: at(from), last: at(to), cells: to - from, matched: places.length };
}

/** Per place along the axis, the longest stretch across it on which the brightness changes clearly. */
function longestRuns(luma: Float64Array, w: number, h: number, axis: Axis): Float64Array {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const change = (i: number, at: number) => {
    const before = i > 0 ? at - step : at;
    const after = i < size - 1 ? at + step : at;
    return Math.abs(luma[after] - luma[before]);
  };
  const samples: number[] = [];
  const stride = Math.max(1, Math.floor((w * h) / 4000));
  for (let at = w + 1; at < w * h - w - 1; at += stride) {
    const x = at % w;
    if (x > 0 && x < w - 1) samples.push(change(axis === 'X' ? x : Math.floor(at / w), at));
  }
  const least = Math.max(12, 1.5 * upperMedian(samples));
  return Float64Array.from({ length: size }, (_, i) => {
    let longest = 0;
    let run = 0;
    for (let j = 0; j < acrossSize; j++) {
      run = change(i, i * step + j * acrossStep) >= least ? run + 1 : 0;
      if (run > longest) longest = run;
    }
    return longest >= RUN_MIN ? longest : 0;
  });
}

function smooth(profile: Float64Array): Float64Array {
  const at = (i: number) => profile[Math.max(0, Math.min(profile.length - 1, i))];
  return profile.map(
    (value, i) => (value + 0.5 * (at(i - 1) + at(i + 1)) + 0.25 * (at(i - 2) + at(i + 2))) / 2,
  );
}

function findPeaks(profile: Float64Array): number[] {
  const lines = profile.filter((value) => value > 0).sort();
  const least = lines[Math.floor(0.55 * lines.length)];
  const peaks: number[] = [];
  for (let i = 2; i <= profile.length - 3; i++) {
    const value = profile[i];
    const isTop = value >= profile[i - 1] && value >= profile[i + 1];
    if (value >= least && isTop && value > profile[i - 2] && value > profile[i + 2]) peaks.push(i);
  }
  return peaks;
}

/** The most frequent distances between neighbouring lines. */
function commonGaps(peaks: readonly number[]): number[] {
  const weights = new Float64Array(GAP_MAX + 2);
  for (let i = 1; i < peaks.length; i++) {
    const gap = peaks[i] - peaks[i - 1];
    if (gap < GAP_MIN || gap > GAP_MAX) continue;
    weights[gap]++;
    weights[gap - 1] += 0.5;
    weights[gap + 1] += 0.5;
  }
  return [...weights.keys()]
    .filter((gap) => weights[gap] > 0)
    .sort((a, b) => weights[b] - weights[a])
    .slice(0, PITCHES);
}

function fitFrom(profile: Float64Array, peaks: readonly number[], anchor: number, pitch: number): Fit | null {
  const match = ({ slope, intercept }: Line): Place[] =>
    peaks.flatMap((place) => {
      const line = Math.round((place - intercept) / slope);
      return Math.abs(place - intercept - line * slope) < REACH * slope ? { line, place } : [];
    });
  let line: Line = { slope: pitch, intercept: anchor };
  let places = match(line);
  if (places.length < LINES_MIN) return null;
  for (let pass = 0; pass < 3; pass++) {
    const fitted = fitLine(
      places.map(({ line }) => line),
      places.map(({ place }) => place),
    );
    if (!fitted) break;
    line = fitted;
    places = match(line);
  }
  if (!places.length) return null;
  const cells = places.map(({ line }) => line);
  const strengths: number[] = [];
  for (let k = Math.min(...cells); k <= Math.max(...cells); k++) {
    const strength = profile[Math.round(line.intercept + k * line.slope)];
    if (strength !== undefined) strengths.push(strength);
  }
  return { line, places, quality: upperMedian(strengths) };
}
