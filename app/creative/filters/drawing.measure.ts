import { drawPhoto } from '../../canvas/convert.measure.ts';
import { loadFilterPicture } from './load.ts';
import { switchLook } from './look.ts';

const ROUNDS = 5;

/** A photo of 12 megapixels, from its file to each look on the canvas. */
export async function measure() {
  const photo = await drawPhoto(4000, 3000);
  let longestWait = 0;
  let last = performance.now();
  const ticking = setInterval(() => {
    longestWait = Math.max(longestWait, performance.now() - last);
    last = performance.now();
  }, 1);
  const medians: Record<string, number> = {};
  for (const look of ['line', 'fill'] as const) {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const started = performance.now();
      await loadFilterPicture(photo);
      await switchLook(look);
      times.push(performance.now() - started);
    }
    medians[look] = times.sort((one, other) => one - other)[Math.floor(ROUNDS / 2)];
  }
  clearInterval(ticking);
  return { medians, longestWait };
}
