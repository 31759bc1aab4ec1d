/*
 * Times the way from a photo file to the finished canvas, for the line and the fill look. Each
 * round loads the file again, so nothing made in the round before is reused.
 */
import { drawPhoto, watchWaits } from '../../canvas/convert.measure.ts';
import { loadFilterPicture } from './load.ts';
import { switchLook } from './look.ts';

const ROUNDS = 5;

/** A photo of 12 megapixels, from its file to each look on the canvas. */
export async function measure() {
  const photo = await drawPhoto(4000, 3000);
  const longestWait = watchWaits();
  const medians: Record<string, number> = {};
  for (const look of ['line', 'fill'] as const) {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const started = performance.now();
      await loadFilterPicture(photo);
      await switchLook(look);
      times.push(performance.now() - started);
    }
    // Sorted as numbers, the third of five times is the median.
    medians[look] = times.sort((one, other) => one - other)[Math.floor(ROUNDS / 2)];
  }
  return { medians, longestWait: longestWait() };
}
