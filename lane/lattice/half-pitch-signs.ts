import { type Axis, type AxisCells, type Lattice, other, strides } from '../geometry/axis.ts';
import type { PixelImage } from '../image/types.ts';
import { mean, upperMedian } from '../math/numeric.ts';

/** Signs in a picture that tell whether a lattice's pitch is half of the true one. */

/** A lattice whose one axis is under test. */
export interface Suspect {
  image: PixelImage;
  axis: Axis;
  grid: Lattice;
}

const isColoured = (rgb: Uint8Array, i: number): boolean => {
  const max = Math.max(rgb[i], rgb[i + 1], rgb[i + 2]);
  return max - Math.min(rgb[i], rgb[i + 1], rgb[i + 2]) > 0.16 * Math.max(1, max);
};

/** For each inner line of a lattice the share of its pixels that are coloured: much where it runs through beads. */
export function borderSeries({ image, axis, grid }: Suspect, { pitch, origin, count }: AxisCells): number[] {
  const { rgb, w, h } = image;
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const beside = grid[other(axis)];
  const start = Math.max(0, Math.round(beside.origin + 0.15 * beside.count * beside.pitch));
  const end = Math.min(acrossSize, beside.origin + 0.85 * beside.count * beside.pitch);
  const shares: number[] = [];
  for (let line = 1; line < count; line++) {
    const centre = Math.round(origin + line * pitch);
    let coloured = 0;
    let samples = 0;
    for (let across = start; across < end; across += 3) {
      for (let along = Math.max(0, centre - 1); along <= Math.min(size - 1, centre + 1); along++) {
        if (isColoured(rgb, (along * step + across * acrossStep) * 3)) coloured++;
        samples++;
      }
    }
    shares.push(samples ? coloured / samples : 0);
  }
  return shares;
}

/** The phase at which the lines of a lattice twice as wide meet the least colour, and how much they meet. */
export function leastColouredPhase(
  suspect: Suspect,
  pitch: number,
  count: number,
): { phase: number; score: number } | null {
  if (count < 4) return null;
  const { origin } = suspect.grid[suspect.axis];
  let best: { phase: number; score: number } | null = null;
  const step = Math.max(2, Math.round(pitch / 24));
  for (let shift = 0; shift < pitch; shift += step) {
    const phase = origin + shift;
    const score = upperMedian(borderSeries(suspect, { pitch, origin: phase, count }));
    if (!best || score < best.score) best = { phase, score };
  }
  return best;
}

export interface Ticks {
  count: number;
  periodicity: number;
}

/** The printed numbers beside the grid, one per cell: their number, and how regular they are. */
export function rulerTicks(suspect: Suspect): Ticks | null {
  const { origin, pitch, count } = suspect.grid[other(suspect.axis)];
  const end = origin + count * pitch;
  const outside = [
    [origin - 1.15 * pitch, origin - 0.08 * pitch],
    [end + 0.08 * pitch, end + 1.15 * pitch],
  ];
  const inside = [
    [origin, origin + 1.2 * pitch],
    [end - 1.2 * pitch, end],
  ];
  for (const bands of [outside, inside]) {
    let best: Ticks | null = null;
    for (const [from, to] of bands) {
      const ticks = ticksInBand(suspect, from, to);
      if (ticks && (!best || ticks.periodicity > best.periodicity)) best = ticks;
    }
    if (best && best.periodicity >= 0.5) return best;
  }
  return null;
}

/** Whether a pixel's `luma709` is below 205; in whole numbers, since hundreds of thousands are asked. */
const isDark = (rgb: Uint8Array, i: number): boolean =>
  2126 * rgb[i] + 7152 * rgb[i + 1] + 722 * rgb[i + 2] < 2_050_000;

function ticksInBand({ image, axis, grid }: Suspect, from: number, to: number): Ticks | null {
  const { rgb, w, h } = image;
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const { origin, pitch, count } = grid[axis];
  const start = Math.max(0, Math.round(origin));
  const end = Math.min(size, Math.round(origin + count * pitch));
  const first = Math.max(0, Math.round(from));
  const last = Math.min(acrossSize, Math.round(to));
  if (last - first < 6 || end - start < 30) return null;
  const ink = new Int32Array(end - start);
  for (let at = 0; at < ink.length; at++) {
    // Every second pixel across the band: printed numbers are several pixels wide and high.
    for (let across = first; across < last; across += 2) {
      if (isDark(rgb, ((start + at) * step + across * acrossStep) * 3)) ink[at]++;
    }
  }
  const periodicity = autocorrelation(ink, pitch);
  return periodicity === null ? null : { count: inkGroups(ink, pitch), periodicity };
}

/** How well the ink repeats at the best distance from half a pitch to more than three; null without any change in it. */
function autocorrelation(ink: Int32Array, pitch: number): number | null {
  const average = mean(ink);
  const centred = new Float64Array(ink).map((value) => value - average);
  const energy = centred.reduce((sum, value) => sum + value * value, 0);
  if (energy <= 1e-9) return null;
  let best = 0;
  const last = Math.min(Math.floor(ink.length / 2), Math.round(3.4 * pitch));
  for (let lag = Math.max(3, Math.round(0.55 * pitch)); lag <= last; lag++) {
    const products = ink.length - lag;
    if (products <= 10) break;
    let sum = 0;
    for (let i = 0; i < products; i++) sum += centred[i] * centred[i + lag];
    best = Math.max(best, sum / products / (energy / ink.length));
  }
  return best;
}

function inkGroups(ink: Int32Array, pitch: number): number {
  const gap = Math.max(3, Math.round(0.4 * pitch));
  let groups = 0;
  let lastInk = Number.NEGATIVE_INFINITY;
  for (let i = 0; i < ink.length; i++) {
    if (!ink[i]) continue;
    if (i - lastInk - 1 > gap) groups++;
    lastInk = i;
  }
  return groups;
}
