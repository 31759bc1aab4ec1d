import { luma601 } from '../../../lane/image/luma.ts';
import { upperMedian } from '../../../lane/math/numeric.ts';

/** RGBA, row by row. */
export type Pixels = Pick<ImageData, 'data' | 'width' | 'height'>;

/** A part of the picture; it may reach past the picture's edges. */
export interface Frame {
  left: number;
  top: number;
  width: number;
  height: number;
}

export const luma = ({ data }: Pixels, at: number): number => luma601(data[at], data[at + 1], data[at + 2]);

/** What differs by more from its ground is print. */
const CONTRAST = 30;
const LEAST_PIXELS = 8;

export interface Print {
  width: number;
  height: number;
  /** 1 where print is, row by row … */
  mask: Uint8Array;
  /** … and how much of each pixel it covers, as far as its darkness tells. */
  cover: Float32Array;
  /** Printed pixels a column. */
  columns: Uint16Array;
  /** Printed pixels, as a share of all. */
  share: number;
  /** Brightness of the ground. */
  ground: number;
  /** Share of the pixels that differ from the ground in either direction. */
  ink: number;
}

const OUTSIDE = -1;

/** Parts print from its ground, be it dark on light or light on dark. Null where nothing differs from the ground. */
export function findPrint(picture: Pixels, frame: Frame): Print | null {
  const { width, height } = frame;
  const lumas = lumasIn(picture, frame);
  const inside = lumas.filter((value) => value !== OUTSIDE);
  if (inside.length < LEAST_PIXELS) return null;
  const ground = upperMedian(inside);
  let dark = 0;
  let light = 0;
  for (const value of inside) {
    if (value < ground - CONTRAST) dark++;
    else if (value > ground + CONTRAST) light++;
  }
  if (dark + light === 0) return null;
  // Print takes less room than what it stands on.
  const isDark = light === 0 || (dark > 0 && dark <= light);
  const mask = new Uint8Array(width * height);
  const columns = new Uint16Array(width);
  const contrasts = lumas.map((value) => (value === OUTSIDE ? 0 : isDark ? ground - value : value - ground));
  contrasts.forEach((contrast, i) => {
    if (contrast <= CONTRAST) return;
    mask[i] = 1;
    columns[i % width]++;
  });
  // Spread out as arguments, the pixels of a long line would be too many.
  const strongest = contrasts.reduce((most, contrast) => Math.max(most, contrast), 0);
  const cover = contrasts.map((contrast) => Math.max(0, contrast / strongest));
  const share = (isDark ? dark : light) / inside.length;
  return { width, height, mask, cover, columns, share, ground, ink: (dark + light) / inside.length };
}

/** The brightness of each pixel in the frame; `OUTSIDE` beyond the picture and where it is transparent. */
function lumasIn(picture: Pixels, { left, top, width, height }: Frame): Float32Array {
  const lumas = new Float32Array(width * height).fill(OUTSIDE);
  for (let y = Math.max(0, -top); y < Math.min(height, picture.height - top); y++) {
    for (let x = Math.max(0, -left); x < Math.min(width, picture.width - left); x++) {
      const at = 4 * ((top + y) * picture.width + left + x);
      if (picture.data[at + 3] > 128) lumas[y * width + x] = luma(picture, at);
    }
  }
  return lumas;
}

/** What stands between two columns, without the blank ones at its ends. */
export interface Piece {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Null when there is no print, or print that is lower than a glyph can be. */
export function pieceOf(print: Print, from: number, to: number, leastRows: number): Piece | null {
  const { width, height, mask, columns } = print;
  let [left, right, top, bottom] = [from, to, 0, height];
  while (left < right && !columns[left]) left++;
  while (right > left && !columns[right - 1]) right--;
  if (left >= right) return null;
  const isBlank = (row: number) => {
    for (let x = left; x < right; x++) if (mask[row * width + x]) return false;
    return true;
  };
  while (top < bottom && isBlank(top)) top++;
  while (bottom > top && isBlank(bottom - 1)) bottom--;
  return bottom - top < leastRows ? null : { left, right, top, bottom };
}

/** The stretches of columns that hold print. */
export function runsOf(
  columns: ArrayLike<number>,
  isInked = (count: number) => count > 0,
): [number, number][] {
  const runs: [number, number][] = [];
  let start = -1;
  for (let x = 0; x <= columns.length; x++) {
    const isInk = x < columns.length && isInked(columns[x]);
    if (isInk && start < 0) start = x;
    if (isInk || start < 0) continue;
    runs.push([start, x]);
    start = -1;
  }
  return runs;
}
