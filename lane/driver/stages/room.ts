import type { GridGeometry } from '../../geometry/lattice.ts';
import { redraw } from '../../image/redraw.ts';
import type { RunPicture } from '../state.ts';

/** Cells shown beyond a frame that cut a chart: a few that were missed, and its ruler. */
const ROOM = 4;
/** Places along each side of a lattice at which the photograph may go on. */
const PLACES = 8;

/**
 * Shows more of a photograph on the sides where a lattice runs into its picture's frame, and moves the lattice along; null
 * where the photograph ends there, too. Setting a chart upright or flat may push its outer cells over the frame, and dark
 * ones may have passed for the table around the sheet.
 */
export function withRoom(
  picture: RunPicture,
  loc: GridGeometry,
): { picture: RunPicture; loc: GridGeometry } | null {
  const { taken, w, h } = picture;
  if (!taken) return null;
  const { originX, originY, pitchX, pitchY, cols, rows } = loc;
  const [right, bottom] = [originX + cols * pitchX, originY + rows * pitchY];
  const goesOn = (placeAt: (share: number) => readonly [x: number, y: number]): boolean =>
    Array.from({ length: PLACES }, (_, i) => taken.at(...placeAt((i + 0.5) / PLACES))).some(
      ([x, y]) => x > 0 && y > 0 && x < taken.w && y < taken.h,
    );
  const across = (x: number) => (share: number) => [x, originY + share * (bottom - originY)] as const;
  const down = (y: number) => (share: number) => [originX + share * (right - originX), y] as const;
  const room = (isCut: boolean, pitch: number) => (isCut ? Math.round(ROOM * pitch) : 0);
  const left = room(originX < pitchX && goesOn(across(-pitchX / 2)), pitchX);
  const top = room(originY < pitchY && goesOn(down(-pitchY / 2)), pitchY);
  const more = {
    w: left + room(w - right < pitchX && goesOn(across(w + pitchX / 2)), pitchX),
    h: top + room(h - bottom < pitchY && goesOn(down(h + pitchY / 2)), pitchY),
  };
  if (!more.w && !more.h) return null;
  const wider = {
    ...taken,
    at: (x: number, y: number) => taken.at(x - left, y - top),
  };
  const size = { w: w + more.w, h: h + more.h };
  return {
    picture: { ...picture, ...redraw(taken, wider.at, size), taken: wider },
    loc: { ...loc, originX: originX + left, originY: originY + top },
  };
}
