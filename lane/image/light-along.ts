import { type Axis, type Span, strides } from '../geometry/axis.ts';
import type { PixelImage } from './types.ts';

/**
 * How bright a picture is from place to place along an axis, as the mean of all pixels between two places across it. A
 * photographed screen's green has hardly any of its coloured stripes.
 */
export function lightAlong({ rgb, w, h }: PixelImage, axis: Axis, [from, to]: Readonly<Span>): Float32Array {
  const { size, acrossSize } = strides(axis, w, h);
  const across = [from, to].map((place) => Math.max(0, Math.min(acrossSize, Math.round(place))));
  const light = new Float32Array(size);
  const [rows, columns] = axis === 'X' ? [across, [0, w]] : [[0, h], across];
  for (let y = rows[0]; y < rows[1]; y++) {
    for (let x = columns[0]; x < columns[1]; x++) light[axis === 'X' ? x : y] += rgb[(y * w + x) * 3 + 1];
  }
  return light.map((sum) => sum / (across[1] - across[0]));
}
