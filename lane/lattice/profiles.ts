import { type Axis, strides } from '../geometry/axis.ts';

/** Every axis is looked at with this many samples, whatever the picture's size. */
export const SAMPLES = 2048;

const DARK = 175;
const EDGE = 18;

/**
 * What a picture looks like along an axis: mean brightness, mean edge strength, and the share of pixels
 * that are both dark and on an edge, as printed lines are.
 */
export function projection(
  luma: ArrayLike<number>,
  w: number,
  h: number,
  axis: Axis,
): [mean: Float64Array, grad: Float64Array, dark: Float64Array] {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const mean = new Float64Array(size);
  const grad = new Float64Array(size);
  const dark = new Float64Array(size);
  for (let across = 0; across < acrossSize; across++) {
    let i = across * acrossStep;
    let before = luma[i];
    let here = before;
    for (let at = 0; at < size; at++) {
      if (at < size - 1) i += step;
      const after = luma[i];
      const edge = Math.abs(after - before) / 2;
      mean[at] += here;
      grad[at] += edge;
      if (edge > EDGE && here < DARK) dark[at]++;
      before = here;
      here = after;
    }
  }
  for (let i = 0; i < size; i++) {
    mean[i] /= acrossSize * 255;
    grad[i] /= acrossSize * 255;
    dark[i] /= acrossSize;
  }
  return [mean, grad, dark];
}

/** A profile stretched to `SAMPLES` values with mean 0 and deviation 1. */
export function resampleZ(profile: ArrayLike<number>): Float32Array {
  const last = profile.length - 1;
  const samples = new Float32Array(SAMPLES);
  let sum = 0;
  for (let i = 0; i < SAMPLES; i++) {
    const at = (i * last) / (SAMPLES - 1);
    const left = Math.min(last, Math.floor(at));
    const share = at - left;
    samples[i] = profile[Math.min(last, left + 1)] * share + profile[left] * (1 - share);
    sum += samples[i];
  }
  const mean = sum / SAMPLES;
  let squares = 0;
  for (const value of samples) squares += (value - mean) ** 2;
  const deviation = 1e-6 + Math.sqrt(squares / SAMPLES);
  for (let i = 0; i < SAMPLES; i++) samples[i] = (samples[i] - mean) / deviation;
  return samples;
}

/** How clearly `profile` repeats every `pitch` samples, whatever the phase. */
export function combScore(profile: Float32Array, pitch: number): number {
  if (pitch < 3.5 || pitch > profile.length / 6) return 0;
  const size = Math.max(8, Math.min(64, Math.floor(pitch)));
  const bins = new Float64Array(size);
  for (let i = 0; i < profile.length; i++) {
    if (profile[i] > 0) bins[Math.min(size - 1, Math.floor(((i % pitch) * size) / pitch))] += profile[i];
  }
  const smooth = bins.map(
    (value, i) => 0.25 * bins[(i + size - 1) % size] + 0.5 * value + 0.25 * bins[(i + 1) % size],
  );
  const mean = smooth.reduce((sum, value) => sum + value) / size;
  if (mean <= 1e-9) return 0;
  const variance = smooth.reduce((sum, value) => sum + (value - mean) ** 2, 0) / size;
  return Math.sqrt(variance) / mean / pitch ** 0.16;
}

export const logistic = (value: number): number => 1 / (1 + Math.exp(-value));
