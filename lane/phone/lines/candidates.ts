import { fitLine } from '../../math/fit.ts';
import { mean } from '../../math/numeric.ts';
import { combLines, combScore, dedupePeaks, findPeaks, within } from './peaks.ts';
import { isPitch, type PitchFit } from './pitch.ts';
import { gridSpan, insideSpan, type Profiles, type Stretch } from './profiles.ts';

/** Evenly spaced lines that an axis may have, in samples. */
export interface LineComb {
  lines: number[];
  pitch: number;
  phase: number;
  score: number;
}

type Comb = Omit<LineComb, 'lines'>;

const MULTIPLES = [0.5, 1, 2, 3, 4];
const MOST = 5;

/** The combs that an axis' line profile may show, likeliest first; only those that are clear enough. */
export function candidatesOf(profiles: Profiles, fit: PitchFit | null): LineComb[] {
  const { line } = profiles;
  const [start, end] = insideSpan(profiles);
  const span: Stretch = [start - 4, end + 4];
  const seed = fit && fit.pitch > 0 ? fit.pitch : null;
  const found = within(findPeaks(line), span);
  const peaks = seed ? dedupePeaks(found, seed, line) : found;

  const combs: Comb[] = [];
  for (const pitch of new Set([seed, repeatOf(line)])) {
    for (const multiple of pitch ? MULTIPLES : []) {
      const wanted = (pitch ?? 0) * multiple;
      if (!isPitch(wanted) || combs.some((comb) => Math.abs(wanted / comb.pitch - 1) < 0.04)) continue;
      const comb = refined(line, wanted, peaks, span);
      if (isPitch(comb.pitch)) combs.push(comb);
    }
  }
  return inOrder(combs)
    .slice(0, MOST)
    .map((comb) => ({ ...comb, lines: combLines(comb.pitch, comb.phase, gridSpan(profiles), line.length) }))
    .filter(({ lines, score }) => lines.length >= 5 && score >= 0.12);
}

/** The distance at which a profile is most like itself. */
function repeatOf(line: Float64Array): number | null {
  const middle = mean(line);
  const centred = line.map((value) => value - middle);
  let best: { lag: number; sum: number } | null = null;
  for (let lag = 3; lag < Math.min(100, line.length - 1); lag++) {
    let sum = 0;
    for (let i = lag; i < line.length; i++) sum += centred[i - lag] * centred[i];
    if (!best || sum > best.sum) best = { lag, sum };
  }
  return best?.lag ?? null;
}

/** The comb of about this pitch that meets the profile's peaks best. */
function refined(line: Float64Array, wanted: number, peaks: readonly number[], span: Stretch): Comb {
  let pitch = wanted;
  let phase = 0;
  let highest = Number.NEGATIVE_INFINITY;
  for (let j = 0; j < 64; j++) {
    const score = combScore(line, wanted, (j * wanted) / 64, span);
    if (score > highest) [highest, phase] = [score, (j * wanted) / 64];
  }
  for (let pass = 0; pass < 3 && peaks.length >= 4; pass++) {
    const numbers = peaks.map((peak) => Math.round((peak - phase) / pitch));
    const isNear = (i: number) =>
      Math.abs(peaks[i] - numbers[i] * pitch - phase) <= Math.max(1, 0.15 * pitch);
    const near = [...peaks.keys()].filter(isNear);
    if (near.length < 4) continue;
    const fit = fitLine(
      near.map((i) => numbers[i]),
      near.map((i) => peaks[i]),
    );
    if (fit) [pitch, phase] = [fit.slope, fit.intercept];
  }
  return { pitch, phase, score: isPitch(pitch) ? combScore(line, pitch, phase, span) : -1 };
}

/** By score, but a comb twice as wide as another one meets lines as well: of those about as good, the finest leads. */
function inOrder(combs: readonly Comb[]): Comb[] {
  const sorted = [...combs].sort((a, b) => b.score - a.score);
  const good = sorted.filter(({ score }) => score >= sorted[0].score - 0.08);
  const finest = good.reduce<Comb | null>(
    (best, comb) => (best && best.pitch <= comb.pitch ? best : comb),
    null,
  );
  return finest ? [finest, ...sorted.filter((comb) => comb !== finest)] : [];
}
