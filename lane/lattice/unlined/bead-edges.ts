import { type Axis, type Span, strides } from '../../geometry/axis.ts';
import { luma601 } from '../../image/luma.ts';
import type { PixelImage } from '../../image/types.ts';

/** A change of brightness by less is noise. */
const FAINTEST = 4;
/** One black stroke of a code is no edge, however strong. */
const MOST_CHANGE = 40;
/** In how many places along its side each cell is looked at: a code's strokes never reach over all of them. */
const ALONG = 8;

/** How much the brightness changes at each place of an axis along whole sides of cells, within a band of the picture. */
export function edgesAlong(
  { rgb, w, h }: PixelImage,
  axis: Axis,
  pitch: number,
  [start, end]: Span = [0, Number.POSITIVE_INFINITY],
): Float32Array {
  const { size, step, acrossSize, acrossStep } = strides(axis, w, h);
  const changes = new Float32Array(size);
  // Per place, on how many lines in a row the picture has been changing the same way, and by how much in all.
  const lengths = new Int32Array(size);
  const sums = new Float32Array(size);
  for (let line = Math.max(0, start); line < Math.min(acrossSize, end); line += pitch / ALONG) {
    let before = 0;
    let i = 3 * Math.floor(line) * acrossStep;
    for (let place = 0; place < size; place++, i += 3 * step) {
      const light = luma601(rgb[i], rgb[i + 1], rgb[i + 2]);
      const change = place ? Math.max(-MOST_CHANGE, Math.min(MOST_CHANGE, light - before)) : 0;
      before = light;
      const isSeen = Math.abs(change) >= FAINTEST;
      if (isSeen && change * sums[place] >= 0) {
        lengths[place]++;
        sums[place] += change;
      } else if (lengths[place]) {
        if (lengths[place] >= ALONG) changes[place] += Math.abs(sums[place]);
        lengths[place] = Number(isSeen);
        sums[place] = isSeen ? change : 0;
      }
    }
  }
  for (let place = 0; place < size; place++) {
    if (lengths[place] >= ALONG) changes[place] += Math.abs(sums[place]);
  }
  // Many edges tell more than a long one, which may be that of something else.
  return changes.map(Math.sqrt);
}
