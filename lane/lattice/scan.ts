import { type Axis, strides } from '../geometry/axis.ts';
import { lumaWhere } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';

/** So many pixels show the same grid as all of a large picture's, in a fraction of the time. */
const PIXELS = 250_000;

/** The brightness of a picture along an axis, on some of the pixel lines that run that way. */
export interface AxisScan {
  /** In whole steps of 255: finer ones vanish in the sums over all lines, and would take eight times the memory. */
  luma: Uint8Array;
  w: number;
  h: number;
  /** Where the scanned lines lie in the picture, from its edge. */
  lines: Int32Array;
}

export function scanAxis({ rgb, w, h }: PixelImage, axis: Axis): AxisScan {
  const { size, acrossSize } = strides(axis, w, h);
  const lines = spreadLines(Math.min(acrossSize, Math.round(PIXELS / size)), acrossSize);
  const all = new Int32Array(size).map((_, i) => i);
  const [columns, rows] = axis === 'X' ? [all, lines] : [lines, all];
  const luma = lumaWhere(
    rgb,
    columns.map((x) => x * 3),
    rows.map((y) => y * w * 3),
  );
  return { luma, w: columns.length, h: rows.length, lines };
}

/** Spread unevenly: at even distances all of them could run along the grid lines of the other axis. */
function spreadLines(count: number, size: number): Int32Array {
  const distance = size / count;
  return new Int32Array(count).map((_, i) => (i + (distance > 1 ? (i * GOLDEN) % 1 : 0)) * distance);
}

const GOLDEN = (Math.sqrt(5) - 1) / 2;
