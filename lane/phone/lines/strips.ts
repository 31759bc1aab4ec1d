import type { Axis } from '../../geometry/axis.ts';
import type { PixelImage } from '../../image/types.ts';

export const STRIPS = 6;
/** Rows of each strip, two samples high each. */
export const STRIP_ROWS = 16;

/** Where a strip's middle lies across the picture. */
const middleOf = (strip: number): number => 0.06 + 0.176 * strip;

/** The part of the picture that a strip shows, from edge to edge across the axis. */
export function stripSpan(strip: number, size: number, across: number, samples: number): [number, number] {
  const half = (STRIP_ROWS * size) / samples;
  const centre = middleOf(strip) * across;
  const from = Math.min(Math.max(centre - half, 0), across - 1);
  return [from, Math.max(from + 1, Math.min(centre + half, across))];
}

/** Shares of pixels that lie under equal parts of a stretch. */
interface Part {
  first: number;
  shares: number[];
}

function partsOf(from: number, to: number, count: number, pixels: number): Part[] {
  const size = (to - from) / count;
  return Array.from({ length: count }, (_, i) => {
    const [start, end] = [from + i * size, Math.min(from + (i + 1) * size, pixels)];
    const first = Math.floor(start);
    const shares: number[] = [];
    for (let pixel = first; pixel < end; pixel++) {
      shares.push(Math.min(end, pixel + 1) - Math.max(start, pixel));
    }
    return { first, shares };
  });
}

/**
 * Six strips along an axis as the line model takes them: the exact mean colour, 0 to 1, under each of `samples` places in
 * each of a strip's rows; planes of strips, channels, rows and samples.
 */
export function stripsInput({ rgb, w, h }: PixelImage, axis: Axis, samples: number): Float32Array {
  const [size, across] = axis === 'X' ? [w, h] : [h, w];
  const [along, over] = axis === 'X' ? [3, 3 * w] : [3 * w, 3];
  const places = partsOf(0, size, samples, size);
  const input = new Float32Array(STRIPS * 3 * STRIP_ROWS * samples);
  const sums = new Float64Array(3 * size);
  for (let strip = 0; strip < STRIPS; strip++) {
    const rows = partsOf(...stripSpan(strip, size, across, samples), STRIP_ROWS, across);
    for (const [row, { first, shares }] of rows.entries()) {
      sums.fill(0);
      for (const [i, share] of shares.entries()) {
        for (let place = 0, at = (first + i) * over; place < size; place++, at += along) {
          for (let channel = 0; channel < 3; channel++) {
            sums[3 * place + channel] += share * rgb[at + channel];
          }
        }
      }
      const height = shares.reduce((sum, share) => sum + share, 0);
      for (let channel = 0; channel < 3; channel++) {
        const plane = ((strip * 3 + channel) * STRIP_ROWS + row) * samples;
        for (const [j, part] of places.entries()) {
          let sum = 0;
          let width = 0;
          for (const [i, share] of part.shares.entries()) {
            sum += share * sums[3 * (part.first + i) + channel];
            width += share;
          }
          input[plane + j] = sum / (width * height) / 255;
        }
      }
    }
  }
  return input;
}
