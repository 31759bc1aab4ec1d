import { CLEAR, readingClearness } from '../../calibration/code-clearness.ts';
import type { ModelSession } from '../../core/sessions.ts';
import {
  type GridGeometry,
  geometryOf,
  gridOf,
  isLattice,
  isSquare,
  type LineScores,
  type Located,
  scaled,
} from '../../geometry/lattice.ts';
import { downscaleRGBArea } from '../../image/resample.ts';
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
  const clearness = await clearnessOf(sessions.cell, { loc: found, picture });
  const isLarge = found !== null && isSquare(found) && found.pitchX >= LARGE;
  if (found && isSquare(found) && !isLarge && (found.isSure || clearness >= READABLE)) return found;
  const smaller = halved(picture);
  const same = isLarge ? resized(found, 1 / 2) : null;
  const clearAsIs = await clearnessOf(sessions.cell, { loc: same, picture: smaller });
  if (clearAsIs < CLEAR) {
    const another = await findAnother(run, smaller, find, isLarge ? null : found);
    const clearest = Math.max(READABLE, clearness, clearAsIs);
    if (another && (await clearnessOf(sessions.cell, another)) > clearest) {
      run.picture = another.picture;
      return another.loc;
    }
  }
  run.picture = same ? smaller : picture;
  return same ? shrinkLarge(run, same, find) : found;
}

/** A lattice, and the picture on which it lies. */
interface Sight<Loc = GridGeometry> {
  loc: Loc;
  picture: RunPicture;
}

const clearnessOf = async (
  model: ModelSession,
  { loc, picture }: Sight<GridGeometry | null>,
): Promise<number> => (loc ? readingClearness(model, picture, loc) : 0);

/** What is found on a smaller picture unless that is the lattice known, on the picture that shows it best. */
async function findAnother(
  run: RecognitionRun,
  smaller: RunPicture,
  find: () => Promise<Located>,
  known: GridGeometry | null,
): Promise<Sight | null> {
  const { picture } = run;
  run.picture = smaller;
  const loc = await findInScale(run, find);
  if (!isLattice(loc)) return null;
  const larger = resized(loc, picture.scale / run.picture.scale);
  // What is as wide there only tells its edges less well.
  if (known && hasPitchOf(known, larger)) return null;
  // The codes of smaller cells need the whole picture.
  const areLarge = Math.min(larger.pitchX, larger.pitchY) >= LARGE;
  return areLarge ? { loc, picture: run.picture } : { loc: larger, picture };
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
