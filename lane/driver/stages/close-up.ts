import { CLEAR, readingClearness } from '../../calibration/code-clearness.ts';
import type { EngineContext } from '../../core/context.ts';
import { type GridGeometry, scaled } from '../../geometry/lattice.ts';
import { redraw } from '../../image/redraw.ts';
import { showsStripes } from '../../image/screen-stripes.ts';
import type { PixelImage } from '../../image/types.ts';
import type { RecognitionRun } from '../state.ts';
import { uploaded, WORTHWHILE } from './full-size.ts';

/** The cell model sees no more of larger cells. */
const LARGE = 30;

/** A photographed chart as large as it was taken, with its lattice: codes may lose strokes where their picture was shrunk. */
export async function closeUp(
  ctx: EngineContext,
  { picture, sessions }: Pick<RecognitionRun, 'picture' | 'sessions'>,
  loc: GridGeometry,
): Promise<{ image: PixelImage; on: GridGeometry }> {
  const { taken, scale } = picture;
  const asIs = { image: picture, on: loc };
  if (!taken || scale * WORTHWHILE > 1 || Math.min(loc.pitchX, loc.pitchY) >= LARGE) return asIs;
  // A screen's own dots show the less, the smaller the picture.
  if ((await readingClearness(sessions.cell, picture, loc)) >= CLEAR || showsStripes(picture)) return asIs;
  const { originX, originY, pitchX, pitchY } = scaled(loc, 1 / scale);
  const [left, top] = [Math.floor(originX - pitchX), Math.floor(originY - pitchY)];
  const size = { w: Math.ceil((loc.cols + 2) * pitchX), h: Math.ceil((loc.rows + 2) * pitchY) };
  const original = uploaded(ctx, picture, 1 / scale);
  const image = redraw(original, (x, y) => original.at(x + left, y + top), size);
  return { image, on: { ...loc, pitchX, pitchY, originX: originX - left, originY: originY - top } };
}
