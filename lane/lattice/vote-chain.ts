import type { AxisLattice } from '../geometry/axis.ts';
import { fitLine } from '../math/fit.ts';
import { arangeCount, fold, gaps, median, rint, segments } from '../math/numeric.ts';
import { type Evidence, harmonicFix, isOn } from './harmonics.ts';

/** Samples from here on belong to a grid line. */
const LINE = 0.4;
const PHASE_STEP = 0.25;
/** A lattice that explains this share of its own lines is complete. */
const COMPLETE = 0.8;

/** The lattice that the marked grid lines of a profile form, in samples; null when there are too few. */
export function latticeOfMarks(prof: Float32Array, evidence: Evidence): AxisLattice | null {
  const runs = segments(prof, LINE);
  if (runs.length < 3) return null;
  const between = gaps(runs);
  const med = median(between);
  if (between.filter((gap) => Math.abs(gap - med) < 0.3 * med).length < 2) return null;

  const amps = runs.map((run) => prof[Math.floor(run)]);
  const voted = pitchPhaseVote(runs, med, amps);
  const fixed = harmonicFix(runs, voted, prof, evidence);
  return fixed === voted ? voted : refineFit(runs, fixed);
}

interface Vote {
  amplitude: number;
  count: number;
  lattice: AxisLattice;
}

/** The vote on the strongest lines, of equals the one on the most. */
const strongestOf = (votes: Vote[]): Vote =>
  votes.reduce((best, vote) =>
    vote.amplitude > best.amplitude || (vote.amplitude === best.amplitude && vote.count > best.count)
      ? vote
      : best,
  );

/** Lets the runs choose pitch and phase together, among pitches around and well above their median gap. */
export function pitchPhaseVote(runs: number[], med: number, amps: number[]): AxisLattice {
  const votes = countVotes(runs, med, amps);
  if (!votes.length) return [med, 0];
  let best = strongestOf(votes);
  for (;;) {
    // Nearly as strong lines, but many more of them: then the strongest ones lie on a multiple of the pitch.
    const fuller = votes.filter(
      ({ amplitude, count }) =>
        amplitude < best.amplitude && best.amplitude - amplitude <= 0.03 && count > 1.5 * best.count,
    );
    if (!fuller.length) return refineFit(runs, best.lattice);
    best = strongestOf(fuller);
  }
}

/**
 * For each number of runs the strongest lattice with so many on it, the first one on ties. Lattices with fewer than
 * three don't count, and once a complete one turns up, only complete ones do.
 */
function countVotes(runs: number[], med: number, amps: number[]): Vote[] {
  let votes: Vote[] = [];
  let anyComplete = false;
  // The votes' amplitudes again: asked for every phase, while a vote rarely changes.
  const strongest = new Float64Array(runs.length + 1);
  const pitches = arangeCount(2.35 * med, 0.929 * med, -0.005 * med);
  const tally = createTally(runs.length, pitches[0]);
  for (const pitch of pitches) {
    markPhases(tally, runs, amps, pitch);
    let count = 0;
    let strength = 0;
    for (let at = 0; at * PHASE_STEP < pitch; at++) {
      count += tally.joining[at];
      strength += tally.strengthening[at];
      if (count < 3) continue;
      const amplitude = strength / count;
      const isBeaten = strongest[count] >= amplitude;
      if (isBeaten && anyComplete) continue;
      const complete = count / (lengthAt(tally, runs, at) / pitch + 1) >= COMPLETE;
      if (complete && !anyComplete) {
        anyComplete = true;
        votes = [];
        strongest.fill(0);
      } else if (isBeaten || (anyComplete && !complete)) continue;
      strongest[count] = amplitude;
      votes[count] = { amplitude, count, lattice: [pitch, at * PHASE_STEP] };
    }
  }
  return votes.filter(Boolean);
}

/** Which runs lie on the lattices of one pitch, phase by phase. */
const createTally = (runs: number, longestPitch: number) => {
  const phases = Math.ceil(longestPitch / PHASE_STEP) + 1;
  return {
    /** Per run the phases whose lattices it lies on: up to before `end`, round the end of the period if need be. */
    start: new Int32Array(runs),
    end: new Int32Array(runs),
    /** Per phase how many runs more than at the one before, and how much stronger they are together. */
    joining: new Int32Array(phases),
    strengthening: new Float64Array(phases),
  };
};

type Tally = ReturnType<typeof createTally>;

function markPhases(
  { start, end, joining, strengthening }: Tally,
  runs: number[],
  amps: number[],
  pitch: number,
): void {
  const reach = 0.1 * pitch;
  // Amplitudes have single precision: no sum of them is rounded, in whatever order they come and go.
  joining.fill(0);
  strengthening.fill(0);
  for (let i = 0; i < runs.length; i++) {
    const place = runs[i] - Math.floor(runs[i] / pitch) * pitch;
    const from = place < reach ? place - reach + pitch : place - reach;
    const to = place > pitch - reach ? place + reach - pitch : place + reach;
    start[i] = Math.floor(from / PHASE_STEP) + 1;
    end[i] = Math.ceil(to / PHASE_STEP);
    joining[start[i]]++;
    joining[end[i]]--;
    strengthening[start[i]] += amps[i];
    strengthening[end[i]] -= amps[i];
    if (start[i] <= end[i]) continue;
    joining[0]++;
    strengthening[0] += amps[i];
  }
}

/** From the first to the last run on the lattice at a phase. */
function lengthAt(tally: Tally, runs: number[], at: number): number {
  let first = 0;
  while (!isWithin(tally, first, at)) first++;
  let last = runs.length - 1;
  while (!isWithin(tally, last, at)) last--;
  return runs[last] - runs[first];
}

const isWithin = ({ start, end }: Tally, run: number, at: number): boolean =>
  start[run] <= end[run] ? at >= start[run] && at < end[run] : at >= start[run] || at < end[run];

/** Least squares over the runs on a lattice; the lattice itself when they suggest quite another pitch. */
function refineFit(runs: number[], lattice: AxisLattice): AxisLattice {
  const [pitch, phase] = lattice;
  const places = runs
    .filter((run) => isOn(run, lattice))
    .map((run) => (fold(run - phase, pitch) > 0.5 * pitch ? run - pitch : run));
  const fit =
    places.length >= 3 &&
    fitLine(
      places.map((place) => rint((place - phase) / pitch)),
      places,
    );
  if (!fit || Math.abs(fit.slope - pitch) >= 0.05 * pitch) return lattice;
  return [fit.slope, fold(fit.intercept, fit.slope)];
}
