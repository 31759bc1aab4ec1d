import type { GridGeometry } from '../../geometry/lattice.ts';
import { autocorrelation } from '../../math/fft.ts';
import { fitLine, summitBeside } from '../../math/fit.ts';

/** How sure a model is, from 0 to 1, that a bead's centre lies there: one value for two pixels of the picture a side. */
export interface BeadHeat {
  values: Float32Array;
  w: number;
  h: number;
}

export interface BeadLattice extends GridGeometry {
  /** The share of the heat that lies where the lattice has its beads. */
  conf: number;
  heat: BeadHeat;
}

/** Pixels of the picture for one value of the heat. */
export const HEAT_STEP = 2;
/** Faint heat says nothing, but would add up over a whole row. */
const FAINT = 0.05;
const MIN_PERIOD = 4;
const MIN_LIKENESS = 0.15;
const MIN_TEETH = 5;
/** A row of the lattice has at least so much of a well-filled row's beads. */
const MIN_FILLED = 0.35;

/** Beads at `phase` and at every `pitch` from there. */
interface Comb {
  pitch: number;
  phase: number;
  /** The share of the profile that lies near its teeth. */
  mass: number;
}

type Grid = Record<'x' | 'y', Comb>;

/** Fits a lattice to the beads alone; null where they don't lie in rows and columns. */
export function fitBeadLattice(heat: BeadHeat): BeadLattice | null {
  const x = fitComb(profileOf(heat, heat.w, 1, heat.h, heat.w));
  const y = x && fitComb(profileOf(heat, heat.h, heat.w, heat.w, 1));
  if (!x || !y) return null;
  const { across, down } = extentOf(heat, { x, y });
  if (!across || !down) return null;
  const pitchX = x.pitch * HEAT_STEP;
  const pitchY = y.pitch * HEAT_STEP;
  return {
    pitchX,
    pitchY,
    originX: (x.phase + across.first * x.pitch) * HEAT_STEP - pitchX / 2,
    originY: (y.phase + down.first * y.pitch) * HEAT_STEP - pitchY / 2,
    cols: across.last - across.first + 1,
    rows: down.last - down.first + 1,
    conf: Math.round(Math.min(x.mass, y.mass) * 1000) / 1000,
    heat,
  };
}

/** The heat summed across an axis, from one place on it to the next. */
function profileOf(
  { values }: BeadHeat,
  size: number,
  step: number,
  acrossSize: number,
  acrossStep: number,
): Float64Array {
  const profile = new Float64Array(size);
  for (let i = 0; i < size; i++) {
    for (let j = 0, at = i * step; j < acrossSize; j++, at += acrossStep) {
      profile[i] += Math.max(0, values[at] - FAINT);
    }
  }
  return profile;
}

function fitComb(profile: Float64Array): Comb | null {
  const pitch = firstPeriod(profile);
  if (!pitch) return null;
  const first = meetTeeth(profile, pitch, bestPhase(profile, pitch));
  return first && (meetTeeth(profile, first.pitch, first.phase) ?? first);
}

/** The shortest distance after which a profile repeats: a multiple of it may fit even better. */
function firstPeriod(profile: Float64Array): number | null {
  const alike = autocorrelation(profile);
  if (!alike) return null;
  for (let lag = MIN_PERIOD; lag <= Math.floor(profile.length / 3); lag++) {
    const [before, here, after] = [alike[lag - 1], alike[lag], alike[lag + 1]];
    if (here >= MIN_LIKENESS && here >= before && here > after) return sharpened(alike, summit(alike, lag));
  }
  return null;
}

/** Measures a period over ever more repeats: its first error would add up to whole beads on the way across a chart. */
function sharpened(alike: Float64Array, first: number): number {
  let period = first;
  for (let repeats = 2; repeats * period <= alike.length / 2; repeats *= 2) {
    const reach = Math.floor(period / 3);
    const near = Math.round(repeats * period);
    let top = near - reach;
    for (let lag = top; lag <= near + reach; lag++) if (alike[lag] > alike[top]) top = lag;
    if (Math.abs(top - near) === reach) break;
    period = summit(alike, top) / repeats;
  }
  return period;
}

/** The top of a peak, between its samples. */
const summit = (values: Float64Array, at: number): number =>
  at + Math.max(-0.5, Math.min(0.5, summitBeside(values[at - 1], values[at], values[at + 1])));

function bestPhase(profile: Float64Array, pitch: number): number {
  let best = { phase: 0, sum: -1 };
  for (let phase = 0; phase < pitch; phase += 0.5) {
    let sum = 0;
    for (let at = phase; at < profile.length; at += pitch) sum += profile[Math.round(at)] ?? 0;
    if (sum > best.sum) best = { phase, sum };
  }
  return best.phase;
}

/**
 * Fits pitch and phase to the centres of the beads around each tooth: an error of a hundredth would grow to more than
 * a pixel over a large chart.
 */
function meetTeeth(profile: Float64Array, pitch: number, phase: number): Comb | null {
  const numbers: number[] = [];
  const centres: number[] = [];
  const weights: number[] = [];
  const reach = 0.45 * pitch;
  for (let tooth = 0; phase + (tooth - 0.5) * pitch < profile.length; tooth++) {
    const centre = phase + tooth * pitch;
    let weight = 0;
    let moment = 0;
    const last = Math.min(profile.length - 1, Math.round(centre + reach));
    for (let i = Math.max(0, Math.round(centre - reach)); i <= last; i++) {
      weight += profile[i];
      moment += profile[i] * i;
    }
    if (weight <= 1e-9) continue;
    numbers.push(tooth);
    centres.push(moment / weight);
    weights.push(weight);
  }
  const line = numbers.length < MIN_TEETH ? null : fitLine(numbers, centres, weights);
  if (!line) return null;
  const sum = (list: Iterable<number>) => [...list].reduce((total, value) => total + value, 0);
  return { pitch: line.slope, phase: line.intercept, mass: sum(weights) / sum(profile) };
}

/** The heat around a place, a quarter of a cell to each side. */
export function heatAround({ values, w, h }: BeadHeat, x: number, y: number, px: number, py: number): number {
  const wide = Math.max(1, Math.round(px / 4));
  const high = Math.max(1, Math.round(py / 4));
  const right = Math.min(w - 1, Math.round(x + wide));
  const bottom = Math.min(h - 1, Math.round(y + high));
  let sum = 0;
  for (let row = Math.max(0, Math.round(y - high)); row <= bottom; row++) {
    for (let column = Math.max(0, Math.round(x - wide)); column <= right; column++) {
      sum += values[row * w + column];
    }
  }
  return sum;
}

/** From the first to the last column and row that belong to the chart; what lies around has few beads or none. */
function extentOf(heat: BeadHeat, { x, y }: Grid) {
  const cols = Math.floor((heat.w - x.phase) / x.pitch) + 1;
  const rows = Math.floor((heat.h - y.phase) / y.pitch) + 1;
  const masses = Array.from({ length: rows }, (_, row) =>
    Float64Array.from({ length: cols }, (_, column) =>
      heatAround(heat, x.phase + column * x.pitch, y.phase + row * y.pitch, x.pitch, y.pitch),
    ),
  );
  const some = masses
    .filter((_, row) => row % 3 === 0)
    .flatMap((row) => [...row.filter((_, i) => i % 3 === 0)]);
  const full = some.sort((a, b) => a - b)[Math.floor(0.9 * some.length)] || 1;
  const columns = Array.from({ length: cols }, (_, column) =>
    Float64Array.from({ length: rows }, (_, row) => masses[row][column]),
  );
  return { across: filledRun(columns.map(fuller), full), down: filledRun(masses.map(fuller), full) };
}

/** The mean of a line's fuller half: a row with few beads still counts. */
function fuller(line: Float64Array): number {
  const sorted = line.slice().sort().reverse();
  const half = sorted.subarray(0, Math.max(1, Math.floor(sorted.length / 2)));
  return half.reduce((sum, mass) => sum + mass, 0) / half.length;
}

/** The longest run of well-filled lines, single gaps included; of equally long ones the first. */
export function filledRun(lines: readonly number[], full: number): { first: number; last: number } | null {
  const scores = lines.map((mass) => mass / full);
  const plateau = [...scores].sort((a, b) => b - a)[Math.floor(0.1 * scores.length)] ?? 0;
  const isFilled = (line: number) => scores[line] >= MIN_FILLED * plateau;
  let best: { first: number; last: number } | null = null;
  for (let first = 0; first < scores.length; first++) {
    if (!isFilled(first)) continue;
    let last = first;
    while (isFilled(last + 1) || isFilled(last + 2)) last++;
    if (!best || last - first > best.last - best.first) best = { first, last };
    first = last;
  }
  return best;
}
