import { luma709 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';
import { type Axis, strides } from './axis.ts';

/** So many lines show the same grid as all of a large picture's, in a fraction of the time. */
const LINES = 256;

/** The brightness of a picture along an axis, on some of the pixel lines that run that way. */
export interface AxisScan {
  luma: Float64Array;
  w: number;
  h: number;
  /** Where the scanned lines lie in the picture, from its edge. */
  lines: Int32Array;
}

export function scanAxis({ rgb, w, h }: PixelImage, axis: Axis): AxisScan {
  const { size, acrossSize } = strides(axis, w, h);
  const lines = spreadLines(acrossSize);
  const all = Int32Array.from({ length: size }, (_, i) => i);
  const columns = (axis === 'X' ? all : lines).map((x) => x * 3);
  const rows = (axis === 'X' ? lines : all).map((y) => y * w * 3);
  const luma = new Float64Array(columns.length * rows.length);
  let to = 0;
  for (const row of rows) {
    for (let x = 0; x < columns.length; x++) luma[to++] = luma709(rgb, row + columns[x]);
  }
  return { luma, w: columns.length, h: rows.length, lines };
}

/** Spread unevenly: at even distances all of them could run along the grid lines of the other axis. */
function spreadLines(size: number): Int32Array {
  const count = Math.min(size, LINES);
  const share = size / count;
  return Int32Array.from({ length: count }, (_, i) => (i + (share > 1 ? (i * GOLDEN) % 1 : 0)) * share);
}

const GOLDEN = (Math.sqrt(5) - 1) / 2;
