import type { EngineContext } from '../core/context.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';

const MIN_ROWS = 30;
/** Rows left out at each end: a title often reaches into the first ones, a legend into the last. */
const ENDS = 10;
/** Darker pixels are the print of codes; a higher limit would count grey beads. */
const INK = 120;
/** Shares of the pitch that are tried, in thousandths. */
const MOST = 4;
const STEP = 0.25;
/** Pixels by which the last row must have been off. */
const MIN_DRIFT = 4;

/**
 * Corrects the height of a tall chart's rows by their print: codes stand in the middle of their rows, unless a small
 * error has added up on the way down. Without clear evidence the very lattice comes back. It is for tools that have no
 * model at hand; the engine itself follows the print by what it can read of it.
 */
export function calibRows({ setting }: EngineContext, image: PixelImage, loc: GridGeometry): GridGeometry {
  const { originX, originY, pitchX, pitchY, cols, rows } = loc;
  if (setting('ROWCALIB_OFF') || rows < MIN_ROWS || !(pitchY > 0) || !cols) return loc;
  const left = Math.max(0, Math.floor(originX));
  const right = Math.min(image.w - 1, Math.ceil(originX + cols * pitchX));
  if (right - left < 20) return loc;

  const inkAbove = inkUpTo(image, left, right);
  const place = (y: number) => Math.max(0, Math.min(image.h, y));
  /** The ink in the middle of all rows, were they higher by so many thousandths. */
  const inkAt = (more: number): number => {
    const pitch = pitchY * (1 + more / 1000);
    const edge = Math.round(0.35 * pitch);
    let ink = 0;
    for (let row = ENDS; row < rows - ENDS; row++) {
      const from = place(Math.round(originY + row * pitch) + edge);
      const to = place(Math.round(originY + (row + 1) * pitch) - edge);
      if (to > from) ink += inkAbove[to] - inkAbove[from];
    }
    return ink;
  };
  const now = inkAt(0);
  let best = { more: 0, ink: now };
  for (let more = -MOST; more <= MOST; more += STEP) {
    const ink = inkAt(more);
    if (ink > best.ink) best = { more, ink };
  }

  const { more, ink } = best;
  const pitch = pitchY * (1 + more / 1000);
  const isPeak =
    ink >= 1.06 * Math.max(inkAt(more - 2 * Math.sign(more)), now) &&
    Math.max(inkAt(-MOST - 1), inkAt(MOST + 1)) < ink;
  const isFar = (Math.abs(more) / 1000) * pitchY * (rows - 1) >= MIN_DRIFT;
  const isInside = originY >= 0 && originY + rows * pitch <= image.h;
  return isFar && isPeak && isInside ? { ...loc, pitchY: pitch } : loc;
}

/** The dark pixels above each row of the picture, between two columns. */
function inkUpTo({ rgb, w, h }: PixelImage, left: number, right: number): Float64Array {
  const above = new Float64Array(h + 1);
  for (let y = 0; y < h; y++) {
    let ink = 0;
    for (let i = (y * w + left) * 3; i <= (y * w + right) * 3; i += 3) {
      if (rgb[i] < INK && rgb[i + 1] < INK && rgb[i + 2] < INK) ink++;
    }
    above[y + 1] = above[y] + ink;
  }
  return above;
}
