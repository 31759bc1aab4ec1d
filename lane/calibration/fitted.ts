import type { EngineContext } from '../core/context.ts';
import type { ModelSessions } from '../core/sessions.ts';
import { type GridGeometry, isLattice } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { locate } from '../lattice/locate.ts';
import { mean, phaseDistance } from '../math/numeric.ts';

const AXES = [
  ['originX', 'pitchX'],
  ['originY', 'pitchY'],
] as const;

/**
 * A lattice that a person fitted by eye, or the one that the engine finds when that is the same grid and lies clearly
 * better. Whole cells of difference don't matter: the same places are looked at.
 */
export async function betterFitted(
  ctx: EngineContext,
  sessions: ModelSessions,
  image: PixelImage,
  fitted: GridGeometry,
): Promise<GridGeometry> {
  const found = await locate(ctx, sessions, image).catch(() => null);
  if (!isLattice(found)) return fitted;
  const off = (pitch: 'pitchX' | 'pitchY') => Math.abs(found[pitch] - fitted[pitch]) / fitted[pitch];
  const isSame = AXES.every(([, pitch]) => off(pitch) < 0.1);
  const isOff = AXES.some(
    ([origin, pitch]) =>
      off(pitch) > 0.02 || phaseDistance(fitted[origin], found[origin], found[pitch]) > 0.3 * found[pitch],
  );
  return isSame && isOff ? { ...found, rows: rowsOfGrid(image, found) } : fitted;
}

const MOST_CUT = 12;

/** The lattice's rows without those that ran on into the legend: a grid's rows are all about as dark. */
function rowsOfGrid(
  image: PixelImage,
  { originX, originY, pitchX, pitchY, cols, rows }: GridGeometry,
): number {
  const { rgb, w, h } = image;
  const left = Math.max(0, Math.floor(originX));
  const right = Math.min(w - 1, Math.ceil(originX + cols * pitchX));
  const darkness = (row: number) => {
    const top = Math.max(0, Math.floor(originY + (row + 0.35) * pitchY));
    const bottom = Math.min(h - 1, Math.floor(originY + (row + 0.65) * pitchY));
    if (bottom <= top || right <= left) return 0;
    let dark = 0;
    for (let y = top; y <= bottom; y++) {
      for (let at = (y * w + left) * 3; at <= (y * w + right) * 3; at += 3) {
        if (Math.max(rgb[at], rgb[at + 1], rgb[at + 2]) < 150) dark++;
      }
    }
    return dark / ((bottom - top + 1) * (right - left + 1));
  };
  const above = (row: number) => mean([1, 2, 3, 4].map((i) => darkness(row - i)));
  let last = rows - 1;
  while (last >= 5 && rows - 1 - last < MOST_CUT) {
    const usual = above(last);
    if (usual < 0.02) break;
    if (darkness(last) >= 0.7 * usual && darkness(last - 1) >= 0.7 * above(last - 1)) break;
    last--;
  }
  return last + 1;
}
