import { update } from '../core/update.ts';
import type { Axis } from '../geometry/axis.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import { luma709 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';

/** The distance at which a strip's print repeats most clearly. */
interface StripPitch {
  pitch: number;
  /** How dark its teeth are on average, and how many times darker than at the next best distance. */
  mean: number;
  margin: number;
  teeth: number;
}

export interface PitchEvidence {
  pitchX: number;
  pitchY: number;
  /** What the rulers of each axis show; null where they prove nothing. */
  X: StripPitch | null;
  Y: StripPitch | null;
}

/** The share of a tooth’s darkness that print halfway to the next one has. */
const BETWEEN = 0.5;

type Part = readonly [from: number, to: number];

/** Where rulers stand, as shares of the picture: above and below the grid for columns, beside it for rows. */
const STRIPS: Record<Axis, { near: readonly Part[]; far: readonly Part[] }> = {
  X: {
    near: [
      [0.005, 0.05],
      [0.02, 0.08],
    ],
    far: [
      [0.9, 0.96],
      [0.94, 0.995],
    ],
  },
  Y: {
    near: [
      [0, 0.02],
      [0.01, 0.04],
    ],
    far: [
      [0.96, 1],
      [0.98, 1],
    ],
  },
};

/**
 * Another pitch for a doubtful lattice, where rulers at both ends of the picture agree on it: their numbers stand one per
 * cell, whatever is printed inside the grid. Null when they say nothing new.
 */
export function pitchByRulers(
  image: PixelImage,
  { pitchX, pitchY }: Pick<GridGeometry, 'pitchX' | 'pitchY'>,
): PitchEvidence | null {
  const X = evidence(image, 'X', pitchX);
  const Y = evidence(image, 'Y', pitchY);
  return X || Y ? { pitchX: X?.pitch ?? pitchX, pitchY: Y?.pitch ?? pitchY, X, Y } : null;
}

function evidence(image: PixelImage, axis: Axis, found: number): StripPitch | null {
  const scan = (parts: readonly Part[]) =>
    parts.flatMap((part) => {
      const profile = stripProfile(image, axis, part);
      return (profile && strongestPitch(profile, found)) ?? [];
    });
  const far = scan(STRIPS[axis].far);
  let best: { score: number; pitch: StripPitch } | null = null;
  for (const first of scan(STRIPS[axis].near)) {
    for (const second of far) {
      const larger = Math.max(first.pitch, second.pitch);
      const score = first.mean + second.mean;
      if (Math.abs(first.pitch - second.pitch) / larger > 0.025 || score <= (best?.score ?? -1)) continue;
      best = { score, pitch: first.teeth >= second.teeth ? first : second };
    }
  }
  if (!best || Math.abs(best.pitch.pitch - found) / found < 0.08 || best.pitch.margin < 1.15) return null;
  return best.pitch;
}

/** How dark a strip is at each place along it, and how much that changes from one place to the next. */
function stripProfile({ rgb, w, h }: PixelImage, axis: Axis, [from, to]: Part): Float64Array | null {
  const [length, step, depth, stride] = axis === 'X' ? [w, 1, h, w] : [h, w, w, 1];
  const first = Math.round(depth * from);
  const lines = Math.round(depth * to) - first;
  if (lines <= 0) return null;
  const profile = new Float64Array(length);
  for (let line = first; line < first + lines; line++) {
    let before = -1;
    for (let i = 0; i < length; i++) {
      const luma = luma709(rgb, (line * stride + i * step) * 3);
      profile[i] += (255 - luma + (before < 0 ? 0 : Math.abs(luma - before))) / lines;
      before = luma;
    }
  }
  return profile;
}

function strongestPitch(profile: Float64Array, found: number): StripPitch | null {
  const peaks: (Comb & { pitch: number })[] = [];
  for (let pitch = Math.max(12, 0.45 * found); pitch <= 2.2 * found; pitch += 0.25) {
    const comb = combMean(profile, pitch);
    if (!comb || comb.teeth < 6) continue;
    const peak = peaks.find((known) => Math.abs(known.pitch - pitch) < 0.01 * pitch);
    if (!peak) peaks.push({ pitch, ...comb });
    else if (comb.mean > peak.mean) update(peak, { pitch, ...comb });
  }
  const [best, next] = peaks.sort((a, b) => b.mean - a.mean);
  if (!best || skipsNumbers(profile, best)) return null;
  const { pitch, mean, teeth } = best;
  return { pitch, mean, teeth, margin: next ? mean / next.mean : 99 };
}

/** Every second or third number may be darker than the others; then there's nearly as much print between the teeth. */
function skipsNumbers(
  profile: Float64Array,
  { pitch, phase, mean, least }: Comb & { pitch: number },
): boolean {
  const between = (share: number) => meanFrom(profile, pitch, (phase + share * pitch) % pitch).mean;
  const isPrinted = (share: number) => between(share) - least > BETWEEN * (mean - least);
  return isPrinted(1 / 2) || (isPrinted(1 / 3) && isPrinted(2 / 3));
}

interface Comb {
  phase: number;
  mean: number;
  teeth: number;
  /** The mean from where it is lowest. */
  least: number;
}

/** The mean at places one pitch apart, from where it is highest. */
function combMean(profile: Float64Array, pitch: number): Comb | null {
  let best: Comb | null = null;
  let least = Number.POSITIVE_INFINITY;
  for (let phase = 0; phase < pitch; phase += Math.max(0.5, pitch / 30)) {
    const { mean, teeth } = meanFrom(profile, pitch, phase);
    // A last tooth outside the profile makes the mean not-a-number, and every comparison with it fails.
    if (teeth >= 3 && mean > (best?.mean ?? -1)) best = { phase, mean, teeth, least };
    if (mean < least) least = mean;
  }
  return best && { ...best, least };
}

function meanFrom(profile: Float64Array, pitch: number, phase: number): { mean: number; teeth: number } {
  let sum = 0;
  let teeth = 0;
  for (let x = phase; x < profile.length; x += pitch, teeth++) sum += profile[Math.round(x)] ?? Number.NaN;
  return { mean: sum / teeth, teeth };
}
