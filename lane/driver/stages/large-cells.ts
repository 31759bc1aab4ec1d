import { CLEAR, readingClearness } from '../../calibration/code-clearness.ts';
import { geometryOf, gridOf, isLattice, isSquare, type Located, scaled } from '../../geometry/lattice.ts';
import { downscaleRGBArea } from '../../image/resample.ts';
import type { GridGeometry, LineScores } from '../../image/types.ts';
import type { RecognitionRun, RunPicture } from '../state.ts';

/** Cells that are cut from larger ones skip pixels, so that thin strokes break. */
const LARGE = 48;
/** What can be read in a lattice where none was found before. */
const READABLE = 0.3;
/** A smaller picture is none of a chart with large cells. */
const SMALLEST = 200;
/** Pitches measured on a picture and on a smaller copy of it differ by less. */
const SAME_PITCH = 0.02;

/**
 * Looks for a chart's lattice, and goes on with half the picture's size where its cells are large, or may have been missed
 * for that: rings, gaps and the strokes of codes then look like lines.
 */
export async function findInScale(run: RecognitionRun, find: () => Promise<Located>): Promise<Located> {
  const found = await find();
  return found && !isLattice(found) ? found : shrinkLarge(run, found, find);
}

async function shrinkLarge(
  run: RecognitionRun,
  found: GridGeometry | null,
  find: () => Promise<Located>,
): Promise<Located> {
  const { picture, sessions } = run;
  if (picture.taken || picture.partOf || Math.max(picture.w, picture.h) < 2 * SMALLEST) return found;
  const clearnessOn = async (loc: Located, on: RunPicture) =>
    isLattice(loc) ? readingClearness(sessions.cell, on, loc) : 0;
  const clearness = await clearnessOn(found, picture);
  const isLarge = found !== null && isSquare(found) && found.pitchX >= LARGE;
  if (found && isSquare(found) && !isLarge && (found.isSure || clearness >= READABLE)) return found;
  const smaller = halved(picture);
  run.picture = smaller;
  const same = isLarge ? resized(found, 1 / 2) : null;
  const clearAsIs = await clearnessOn(same, smaller);
  const again = clearAsIs < CLEAR ? await findInScale(run, find) : null;
  if (isLattice(again)) {
    const larger = resized(again, picture.scale / run.picture.scale);
    // What is as wide there only tells its edges less well.
    if (found && !isLarge && hasPitchOf(found, larger)) {
      run.picture = picture;
      return found;
    }
    // The codes of smaller cells need the whole picture.
    const [loc, on] =
      Math.min(larger.pitchX, larger.pitchY) >= LARGE ? [again, run.picture] : [larger, picture];
    if ((await clearnessOn(loc, on)) > Math.max(READABLE, clearness, clearAsIs)) {
      run.picture = on;
      return loc;
    }
  }
  run.picture = same ? smaller : picture;
  return same ? shrinkLarge(run, same, find) : found;
}

const hasPitchOf = (one: GridGeometry, other: GridGeometry): boolean =>
  Math.abs(one.pitchX / other.pitchX - 1) < SAME_PITCH &&
  Math.abs(one.pitchY / other.pitchY - 1) < SAME_PITCH;

/** A lattice on the same picture in another size. */
const resized = (loc: GridGeometry, by: number): GridGeometry => ({
  ...loc,
  ...geometryOf(gridOf({ ...loc, ...scaled(loc, by) })),
  ...(loc.modelled && { modelled: resized(loc.modelled, by) }),
  ...(loc.lineScores && {
    lineScores: { X: resizedLines(loc.lineScores.X, by), Y: resizedLines(loc.lineScores.Y, by) },
  }),
});

const resizedLines = ({ origin, pitch, scores }: LineScores, by: number): LineScores => ({
  origin: origin * by,
  pitch: pitch * by,
  scores,
});

function halved(picture: RunPicture): RunPicture {
  const smaller = downscaleRGBArea(picture, Math.max(picture.w, picture.h) / 2);
  return { ...picture, ...smaller, scale: picture.scale / 2 };
}
