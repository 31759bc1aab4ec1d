import { readingClearness } from '../../calibration/reading-direction.ts';
import { downscaleRGBArea } from '../../image/resample.ts';
import { isLattice, isSquare, type Located } from '../../lattice/geometry.ts';
import type { RecognitionRun, RunPicture } from '../state.ts';

/** Cells that are cut from larger ones skip pixels, so that thin strokes break. */
const LARGE = 48;
/** What can be read in a lattice where none was found before. */
const READABLE = 0.3;
/** A smaller picture is none of a chart with large cells. */
const SMALLEST = 400;

/**
 * Looks for a chart's lattice, and goes on with half the picture's size where its cells are large, or may have been missed
 * for that: rings, gaps and the strokes of codes then look like lines.
 */
export async function findInScale(run: RecognitionRun, find: () => Promise<Located>): Promise<Located> {
  const found = await find();
  const { picture, sessions } = run;
  if (picture.taken || picture.partOf || Math.max(picture.w, picture.h) < 2 * SMALLEST) return found;
  if (found && !isLattice(found)) return found;
  const clearnessOn = async (loc: Located) =>
    isLattice(loc) ? readingClearness(sessions.cell, run.picture, loc) : 0;
  const clearness = await clearnessOn(found);
  if (found && isSquare(found) && found.pitchX < LARGE && clearness >= READABLE) return found;
  run.picture = halved(picture);
  const again = await findInScale(run, find);
  if ((await clearnessOn(again)) >= Math.max(READABLE, clearness)) return again;
  run.picture = picture;
  return found;
}

function halved(picture: RunPicture): RunPicture {
  const smaller = downscaleRGBArea(picture, Math.max(picture.w, picture.h) / 2);
  return { ...picture, ...smaller, scale: picture.scale / 2 };
}
