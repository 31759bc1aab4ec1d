import type { PixelImage } from '../../lane/image/types.ts';

/** The colour that a camera's pixel sees: green on every other one, red and blue between them. */
export const channelAt = (u: number, v: number): number => ((u & 1) === (v & 1) ? 1 : v & 1 ? 0 : 2);

/** Gives each pixel the two colours that it didn't see from its neighbours. */
export function develop(sensor: Float32Array, w: number, h: number): PixelImage {
  const rgb = new Uint8Array(w * h * 3);
  for (let v = 1; v < h - 1; v++) {
    for (let u = 1; u < w - 1; u++) {
      const sums = [0, 0, 0];
      const weights = [0, 0, 0];
      for (let dv = -1; dv <= 1; dv++) {
        for (let du = -1; du <= 1; du++) {
          const channel = channelAt(u + du, v + dv);
          const weight = (2 - Math.abs(du)) * (2 - Math.abs(dv));
          sums[channel] += weight * sensor[(v + dv) * w + u + du];
          weights[channel] += weight;
        }
      }
      for (let i = 0; i < 3; i++) rgb[(v * w + u) * 3 + i] = sums[i] / weights[i];
    }
  }
  return { rgb, w, h };
}
