import { quartersToUpright } from '../../calibration/reading-direction.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { cropped } from '../../image/cut.ts';
import type { Tilt } from '../../image/lean.ts';
import { beforeTurn, latticeTurned, quarterTurned } from '../../image/quarter-turn.ts';
import { redraw } from '../../image/redraw.ts';
import { showsStripes } from '../../image/screen-stripes.ts';
import { findSheet } from '../../image/sheet.ts';
import { isTilted, straighten, toTaken } from '../../image/straighten.ts';
import { measureTilt } from '../../image/tilt.ts';
import type { Move, PixelImage, RgbImage } from '../../image/types.ts';
import type { RunPicture } from '../state.ts';

/** How a photographed chart leans; null for screenshots and other charts that stand straight. */
export function findTilt(image: PixelImage): Tilt | null {
  const tilt = measureTilt(image);
  return isTilted(tilt, image) ? tilt : null;
}

/** Sets a photographed chart upright: cells can only be cut along lines that run level. */
export const straightened = (image: RgbImage, tilt: Tilt): Pick<RunPicture, 'rgb' | 'taken'> => ({
  rgb: straighten(image, tilt).rgb,
  taken: { rgb: image.rgb, w: image.w, h: image.h, at: toTaken(tilt, image) },
});

/** Leaves of a photograph only the sheet on it: what lies around may have lines and print of its own. Screens stay whole. */
export function cutToSheet(picture: RunPicture): RunPicture {
  const { taken } = picture;
  if (!taken || showsStripes(picture)) return picture;
  const { across, down } = findSheet(picture);
  const sheet = cropped(picture, {
    x: across.from,
    y: down.from,
    w: across.to - across.from,
    h: down.to - down.from,
  });
  return {
    ...picture,
    ...sheet,
    taken: { ...taken, at: (x, y) => taken.at(x + across.from, y + down.from) },
  };
}

/** Redraws a photographed sheet as if it lay flat, from the picture as taken: every redrawing blurs the codes. */
export function flattened(picture: RunPicture, bent: Move): RunPicture {
  const { rgb, w, h, taken } = picture;
  const before = taken ?? { rgb, w, h, at: (x, y) => [x, y] };
  const at: Move = (x, y) => before.at(...bent(x, y));
  return { ...picture, ...redraw(before, at, picture), taken: { ...before, at } };
}

/** Turns a picture clockwise: a phone held flat over a sheet doesn't know which way is up. */
function turned(picture: RunPicture, quarters: number): RunPicture {
  const { rgb, w, h, taken } = picture;
  const before = beforeTurn(w, h, quarters);
  return {
    ...picture,
    ...quarterTurned(picture, quarters),
    taken: taken ? { ...taken, at: (x, y) => taken.at(...before(x, y)) } : { rgb, w, h, at: before },
  };
}

/** Turns a picture, with the lattice on it, so that its codes stand upright. */
export async function standUpright(
  model: ModelSession,
  picture: RunPicture,
  loc: GridGeometry,
): Promise<{ picture: RunPicture; loc: GridGeometry }> {
  // Before a screen a phone knows which way is up, and stripes make hardly readable codes look like others.
  const mayLieAnyWay = picture.taken !== null && !showsStripes(picture);
  const quarters = await quartersToUpright(model, picture, loc, mayLieAnyWay);
  if (!quarters) return { picture, loc };
  return { picture: turned(picture, quarters), loc: latticeTurned(loc, picture, quarters) };
}
