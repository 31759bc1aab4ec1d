import { type Axis, type AxisLattice, type PerAxis, type Span, strides } from '../geometry/axis.ts';
import { lightAlong } from '../image/light-along.ts';
import type { PixelImage } from '../image/types.ts';
import { differenceFromBoth, fold, mean, phaseDistance } from '../math/numeric.ts';
import { strokesAlong } from './clearest-part.ts';

/** The parts of a picture's sides that a chart may take: all of them, or half. */
const PARTS: readonly Span[] = [
  [0, 1],
  [0, 1 / 2],
  [1 / 4, 3 / 4],
  [1 / 2, 1],
];
/** Pixels from a line at which the paper beside it is seen. */
const BESIDE = 3;
/** The edge of a bead counts no more than a faint line, in levels of brightness. */
const MOST = 6;
/** Pitches looked at, in pixels, and from each to the next one, as a share of it. */
const SMALLEST = 14;
const LARGEST = 110;
const STEP = 0.002;
/** Fewer lines may lie evenly by chance. */
const FEWEST = 6;
/** By how many deviations lines of both axes together, and of each, stand out where they aren't chance. */
const CLEAR = 12;
const CLEAR_ALONE = 4;
/** So much do those that stand out most by chance. */
const CHANCE = 9;
/** Codes have strokes in the middle or in the thirds of cells; beyond chance the lines of whole cells still stand out so much by theirs. */
const WHOLE = 0.74;
const PARTS_OF_CELL = [3, 2];
/** A photograph's cells may be longer than wide by so much. */
const STRETCH = 0.006;
/** A cell is looked at in so many places along an axis. */
const PLACES = 24;

/** What stands out along a part of an axis, and by how much anything does there. */
interface Profile {
  lines: Float32Array;
  start: number;
  usual: number;
  deviation: number;
}

interface Comb {
  /** By how many deviations its lines stand out. */
  clearness: number;
  phase: number;
}

/**
 * The lattice whose lines a photograph shows both across and down, each along much of the picture: seen so, they stand out
 * from moiré that hides them everywhere. Null where none does.
 */
export function findCommonPitch(image: PixelImage): PerAxis<AxisLattice> | null {
  const profiles = { X: profilesOf(image, 'X'), Y: profilesOf(image, 'Y') };
  const clearnessOf = (pitch: number) =>
    clearestComb(profiles.X, pitch).clearness + clearestComb(profiles.Y, pitch).clearness;
  let best = { pitch: 0, clearness: 0 };
  for (let pitch = SMALLEST; pitch < LARGEST; pitch *= 1 + STEP) {
    const clearness = clearnessOf(pitch);
    if (clearness > best.clearness) best = { pitch, clearness };
  }
  const isOnBoth = [profiles.X, profiles.Y].every(
    (seen) => clearestComb(seen, best.pitch).clearness >= CLEAR_ALONE,
  );
  if (best.clearness < CLEAR || !isOnBoth) return null;
  const whole = PARTS_OF_CELL.map((parts) => parts * best.pitch).find(
    (pitch) => pitch < LARGEST && clearnessOf(pitch) - CHANCE >= WHOLE * (best.clearness - CHANCE),
  );
  const fit = (axis: Axis) => fittedTo(profiles[axis], strokesAlong(image, axis), whole ?? best.pitch);
  return { X: fit('X'), Y: fit('Y') };
}

function profilesOf(image: PixelImage, axis: Axis): Profile[] {
  const { acrossSize } = strides(axis, image.w, image.h);
  return PARTS.flatMap(([from, to]) => {
    const light = lightAlong(image, axis, [from * acrossSize, to * acrossSize]);
    const lines = light.map((here, i) => {
      const difference = differenceFromBoth(here, light[i - BESIDE] ?? here, light[i + BESIDE] ?? here);
      return Math.min(MOST, Math.abs(difference));
    });
    // A line may lie between two pixels.
    const near = lines.map((line, i) => Math.max(line, lines[i - 1] ?? 0, lines[i + 1] ?? 0));
    return PARTS.map(([first, last]) => {
      const start = Math.round(first * near.length);
      const part = near.subarray(start, Math.round(last * near.length));
      const usual = mean(part);
      return {
        lines: part,
        start,
        usual,
        deviation: Math.sqrt(mean(part.map((line) => (line - usual) ** 2))),
      };
    });
  });
}

/** Lines so far apart where they stand out most, of those that may be lines. */
function clearestComb(profiles: readonly Profile[], pitch: number, mayBeLine = (_: number) => true): Comb {
  let best: Comb = { clearness: 0, phase: 0 };
  for (const { lines, start, usual, deviation } of profiles) {
    const count = Math.floor(lines.length / pitch);
    if (count < FEWEST || !deviation) continue;
    for (let phase = 0; phase < pitch; phase += 1.5) {
      if (!mayBeLine(start + phase)) continue;
      let sum = 0;
      for (let i = 0; i < count; i++) sum += lines[Math.floor(phase + i * pitch)];
      const clearness = ((sum / count - usual) * Math.sqrt(count)) / deviation;
      if (clearness > best.clearness) best = { clearness, phase: start + phase };
    }
  }
  return best;
}

/** Codes stand in the middle of cells, and may have strokes that are clearer than lines. */
function fittedTo(profiles: readonly Profile[], strokes: Float64Array, around: number): AxisLattice {
  let best = { pitch: around, clearness: 0, phase: 0 };
  for (let pitch = (1 - STRETCH) * around; pitch <= (1 + STRETCH) * around; pitch *= 1 + STEP / 4) {
    const middle = middleOfCells(strokes, pitch);
    const comb = clearestComb(profiles, pitch, (place) => phaseDistance(place, middle, pitch) > 0.38 * pitch);
    if (comb.clearness > best.clearness) best = { pitch, ...comb };
  }
  return [best.pitch, best.phase];
}

/** Where cells of a size have their middle, by the half of them that has most strokes. */
function middleOfCells(strokes: Float64Array, pitch: number): number {
  const sums = new Float64Array(PLACES);
  for (const [place, count] of strokes.entries()) sums[Math.floor(fold(place / pitch, 1) * PLACES)] += count;
  const around = sums.map((_, i) => {
    let sum = 0;
    for (let j = 0; j < PLACES / 2; j++) sum += sums[(i + j) % PLACES];
    return sum;
  });
  return ((around.indexOf(Math.max(...around)) + PLACES / 4) / PLACES) * pitch;
}
