import { readingClearness } from '../../calibration/code-clearness.ts';
import { type EngineContext, once } from '../../core/context.ts';
import { isLattice, type Located } from '../../geometry/lattice.ts';
import { brightened } from '../../image/brighten.ts';
import { decodeFile, longestEdge } from '../../image/decode.ts';
import { redraw } from '../../image/redraw.ts';
import type { Move, TakenPicture } from '../../image/types.ts';
import type { RecognitionRun, RunPicture } from '../state.ts';

/** Codes in smaller cells lose strokes when their picture is shrunk. */
const SMALL = 20;
/** Sheets that can be shown only a little larger show no more of their codes. */
export const WORTHWHILE = 1.1;

/** Looks for a photographed chart with small cells once more, as large as it was taken, if its sheet leaves room for that. */
export async function findInFullSize(
  ctx: EngineContext,
  run: RecognitionRun,
  found: Located,
  find: () => Promise<Located>,
): Promise<Located> {
  const { picture, sessions } = run;
  const larger = Math.min(1 / picture.scale, once(ctx, longestEdge) / Math.max(picture.w, picture.h));
  if (!picture.taken || larger < WORTHWHILE) return found;
  if (!isLattice(found) || Math.min(found.pitchX, found.pitchY) >= SMALL) return found;
  run.picture = enlarged(ctx, picture, larger);
  const again = await find();
  const before = await readingClearness(sessions.cell, picture, found);
  if (isLattice(again) && (await readingClearness(sessions.cell, run.picture, again)) >= before) return again;
  run.picture = picture;
  return found;
}

/** Draws a straightened photograph larger, from the file as uploaded. */
function enlarged(ctx: EngineContext, picture: RunPicture, times: number): RunPicture {
  const taken = uploaded(ctx, picture, times);
  const size = { w: Math.floor(picture.w * times), h: Math.floor(picture.h * times) };
  return { ...picture, ...redraw(taken, taken.at, size), scale: 1, taken };
}

/** The file as uploaded, and where in it the points of a photograph lie that is drawn so many times as large. */
export function uploaded(
  ctx: EngineContext,
  { scale, taken, file }: RunPicture,
  times: number,
): TakenPicture {
  const at: Move = (x, y) => {
    const [shrunkX, shrunkY] = taken?.at(x / times, y / times) ?? [x / times, y / times];
    return [shrunkX / scale, shrunkY / scale];
  };
  return { ...brightened(decodeFile(ctx, file)), at };
}
