import { fitLine } from '../../math/fit.ts';
import { gaps, median } from '../../math/numeric.ts';
import { combLines, dedupePeaks, findPeaks, within } from './peaks.ts';
import { gridSpan, type Profiles, valueAt } from './profiles.ts';

/** What a cell may measure in samples. */
export const isPitch = (pitch: number): boolean => pitch >= 2.5 && pitch <= 100;

/** A first measure of an axis; places are in samples. */
export interface PitchFit {
  lines: number[];
  pitch: number;
  phase: number;
  valid: boolean;
  /** How clear the line profile is at the fitted lines. */
  quality: number;
}

const FEWEST = 4;
const BIN = 0.5;

/** The distance that most neighbouring peaks have. */
function commonGap(peaks: readonly number[]): number | null {
  const distances = gaps(peaks).filter(isPitch);
  if (!distances.length) return null;
  const bins = new Uint32Array(196);
  for (const gap of distances) bins[Math.min(bins.length - 1, Math.floor((gap - 2.5) / BIN))]++;
  const mode = 2.5 + BIN * (bins.indexOf(Math.max(...bins)) + 0.5);
  const near = distances.filter((gap) => Math.abs(gap - mode) <= Math.max(0.75, 0.15 * mode));
  return near.length ? median(near) : null;
}

/** Fits evenly spaced lines through the peaks of a profile; null where there are too few. */
export function fitPitch(profiles: Profiles): PitchFit | null {
  const { line } = profiles;
  const span = gridSpan(profiles);
  const all = within(findPeaks(line), span, 3);
  let pitch = all.length >= FEWEST ? commonGap(all) : null;
  if (pitch === null) return null;
  const peaks = dedupePeaks(all, pitch, line);
  if (peaks.length < FEWEST) return null;

  const numbers = [0];
  for (const gap of gaps(peaks)) {
    numbers.push(numbers[numbers.length - 1] + Math.max(1, Math.round(gap / pitch)));
  }
  let phase = peaks[0];
  let inliers = [...peaks.keys()];
  for (let pass = 0; pass < 4; pass++) {
    const fit: ReturnType<typeof fitLine> =
      inliers.length >= FEWEST
        ? fitLine(
            inliers.map((i) => numbers[i]),
            inliers.map((i) => peaks[i]),
          )
        : null;
    if (fit) {
      pitch = fit.slope;
      phase = fit.intercept;
    }
    const tolerance = Math.max(1.25, 0.18 * pitch);
    inliers = [...peaks.keys()].filter(
      (i) => Math.abs(peaks[i] - numbers[i] * (pitch as number) - phase) <= tolerance,
    );
  }
  if (!isPitch(pitch)) return null;
  const lines = combLines(pitch, phase, span, line.length);
  const valid = lines.length >= FEWEST && inliers.length >= peaks.length / 2;
  const clearness = lines.reduce((sum, place) => sum + valueAt(line, place), 0);
  return { lines, pitch, phase, valid, quality: lines.length ? clearness / lines.length : 0 };
}
