import { fitLine } from '../math/fit.ts';
import { arangeCount, fold, gaps, median, rint, segments } from '../math/numeric.ts';
import type { AxisLattice } from './axis.ts';
import { type Evidence, harmonicFix, isOn } from './harmonics.ts';

/** Samples from here on belong to a grid line. */
const LINE = 0.4;
const PHASE_STEP = 0.25;
/** A lattice that explains this share of its own lines is complete. */
const COMPLETE = 0.8;

/** The lattice that the marked grid lines of a profile form, in samples; null when there are too few. */
export function legacyChain(prof: Float32Array, evidence: Evidence): AxisLattice | null {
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

/** All lattices with at least three runs on them; once a complete one turns up, only complete ones. */
function countVotes(runs: number[], med: number, amps: number[]): Vote[] {
  let votes: Vote[] = [];
  let anyComplete = false;
  const pitches = arangeCount(2.35 * med, 0.929 * med, -0.005 * med);
  const tally = createTally(pitches[0]);
  for (const pitch of pitches) {
    const phases = countByPhase(runs, amps, pitch, tally);
    for (let at = 0; at < phases; at++) {
      const count = tally.count[at];
      if (count < 3) continue;
      const complete = count / ((tally.last[at] - tally.first[at]) / pitch + 1) >= COMPLETE;
      if (complete && !anyComplete) {
        anyComplete = true;
        votes = [];
      }
      if (complete || !anyComplete) {
        votes.push({ amplitude: tally.amplitude[at] / count, count, lattice: [pitch, at * PHASE_STEP] });
      }
    }
  }
  return votes;
}

/** For each phase of a pitch the runs on that lattice: how many, how strong together, the first and the last. */
const createTally = (longestPitch: number) => {
  const phases = Math.ceil(longestPitch / PHASE_STEP);
  return {
    count: new Int32Array(phases),
    amplitude: new Float64Array(phases),
    first: new Float64Array(phases),
    last: new Float64Array(phases),
  };
};

/** Fills the tally by going from each run to the phases within a tenth of the pitch. Answers the number of phases. */
function countByPhase(
  runs: number[],
  amps: number[],
  pitch: number,
  { count, amplitude, first, last }: ReturnType<typeof createTally>,
): number {
  const phases = Math.ceil(pitch / PHASE_STEP);
  count.fill(0);
  amplitude.fill(0);
  for (let i = 0; i < runs.length; i++) {
    // A run near either end of the period is near the other end, too.
    for (let turn = -1; turn <= 1; turn++) {
      const place = (runs[i] % pitch) + turn * pitch;
      const end = Math.min(phases, Math.ceil((place + 0.1 * pitch) / PHASE_STEP));
      for (let at = Math.max(0, Math.floor((place - 0.1 * pitch) / PHASE_STEP) + 1); at < end; at++) {
        if (!count[at]++) first[at] = runs[i];
        last[at] = runs[i];
        amplitude[at] += amps[i];
      }
    }
  }
  return phases;
}

/** Least squares over the runs on a lattice; the lattice itself when they suggest quite another pitch. */
export function refineFit(runs: number[], lattice: AxisLattice): AxisLattice {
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
