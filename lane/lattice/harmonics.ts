import type { AxisLattice } from '../geometry/axis.ts';
import { arangeCount, fold, gaps, mean, phaseDistance } from '../math/numeric.ts';
import { SAMPLES } from './profiles.ts';

/** What the picture itself shows along an axis, asked by sample. */
export interface Evidence {
  /** How strong edges are, as `resampleZ` gives it. */
  gradient: Float32Array;
  /** How bright the pixels are. */
  brightness(sample: number): number;
  /** Writes a diagnostic line. */
  trace(tag: string, line: () => string): void;
}

/** Brightness of three pixel lines across the axis, from the axis' profile of mean brightness. */
export const bandBrightness =
  (profile: Float64Array) =>
  (sample: number): number => {
    const centre = Math.round((sample * profile.length) / SAMPLES);
    const band = profile.subarray(Math.max(0, centre - 1), centre + 2);
    return band.length ? 255 * mean(band) : 0;
  };

/** Whether a grid line of the lattice runs through `place`. */
export const isOn = (place: number, [pitch, phase]: AxisLattice): boolean =>
  phaseDistance(place, phase, pitch) < 0.1 * pitch;

/**
 * A vote can settle on a multiple of the pitch when every second or third line is drawn bolder.
 * Answers the finer lattice if the lines in between are there too, else `lattice` itself.
 */
export function harmonicFix(
  runs: number[],
  lattice: AxisLattice,
  prof: Float32Array,
  evidence: Evidence,
): AxisLattice {
  const known = runs.filter((run) => isOn(run, lattice));
  evidence.trace('HF_DBG0', () => `${lattice}: ${known.length} of ${runs.length} lines`);
  if (known.length < 6) return lattice;
  const rest = runs.filter((run) => !isOn(run, lattice));
  for (const parts of [2, 3, 4, 5]) {
    const pitch = lattice[0] / parts;
    if (pitch < 3) break;
    const finer = phaseThatAddsMost(rest, pitch);
    const added = rest.filter((run) => isOn(run, finer));
    const all = runs.filter((run) => isOn(run, finer));
    evidence.trace('HF_DBG1', () => `${finer}: ${added.length} lines more, ${all.length} in all`);
    if (added.length >= 0.8 * known.length && all.length >= 1.3 * known.length) {
      if (areGridLines(all, added, known, pitch, evidence)) return finer;
    } else {
      const between: AxisLattice = [pitch, fold(lattice[1], pitch)];
      if (hasFaintLines(known, between, prof, evidence)) return between;
    }
  }
  return lattice;
}

function phaseThatAddsMost(rest: number[], pitch: number): AxisLattice {
  let best: AxisLattice = [pitch, 0];
  let most = 0;
  for (const phase of arangeCount(0, pitch, 0.25)) {
    const lattice: AxisLattice = [pitch, phase];
    const added = rest.filter((run) => isOn(run, lattice)).length;
    if (added > most) {
      best = lattice;
      most = added;
    }
  }
  return best;
}

/** Whether `all` runs stand a pitch apart, and the added ones are as bright as the known: printed codes are neither. */
function areGridLines(
  all: number[],
  added: number[],
  known: number[],
  pitch: number,
  { brightness, trace }: Evidence,
): boolean {
  const between = gaps(all);
  if (Math.min(...between) < 0.6 * pitch) return false;
  const coverage = all.length / ((all[all.length - 1] - all[0]) / pitch + 1);
  if (coverage < 0.25) return false;
  const contrast = Math.abs(mean(added.map(brightness)) - mean(known.map(brightness)));
  trace('HF_DBG', () => `${pitch}: coverage ${coverage}, contrast ${contrast}`);
  if (coverage >= 0.5) return contrast <= 12;
  const regular = between.filter(
    (gap) => Math.abs(gap - pitch) <= 0.2 * pitch || Math.abs(gap - 2 * pitch) <= 0.3 * pitch,
  );
  return contrast <= 8 && regular.length >= 0.6 * between.length;
}

/** Whether the model faintly marks lines between the known ones, and the picture shows them. */
function hasFaintLines(
  known: number[],
  [pitch, phase]: AxisLattice,
  prof: Float32Array,
  { gradient, brightness, trace }: Evidence,
): boolean {
  const sampleOf = (profile: Float32Array) => (place: number) =>
    profile[Math.max(0, Math.min(SAMPLES - 1, Math.round(place)))];
  const start = Math.ceil((known[0] - phase) / pitch) * pitch + phase;
  const between: number[] = [];
  let next = 0;
  for (let place = start; place <= known[known.length - 1] + 0.01; place += pitch) {
    while (known[next] < place - 0.25 * pitch) next++;
    if (!(known[next] <= place + 0.25 * pitch)) between.push(place);
  }
  const faint = between.filter((place) => sampleOf(prof)(place) >= 0.3);
  trace('HF_DBG2', () => `${pitch},${phase}: ${faint.length} of ${between.length} lines between are faint`);
  if (faint.length < Math.max(6, 0.8 * known.length) || faint.length < 0.6 * between.length) return false;

  const cells = faint.map((place) => place + pitch / 2);
  const lineLight = mean(faint.map(brightness));
  if (Math.abs(lineLight - mean(known.map(brightness))) > 8) return false;
  if (Math.abs(lineLight - mean(cells.map(brightness))) >= 12) return true;
  const edge = sampleOf(gradient);
  const lineEdge = mean(faint.map(edge));
  return lineEdge >= mean(cells.map(edge)) + 0.015 && lineEdge >= 0.6 * mean(known.map(edge));
}
