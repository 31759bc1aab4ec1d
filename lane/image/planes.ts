import type { FloatTensor } from '../core/sessions.ts';

/** A table is faster than the division, which runs for every byte that a model sees. */
const SHARES = Float32Array.from({ length: 256 }, (_, byte) => byte / 255);

/** Square patches of R, G, B bytes as the models take them: plane by plane, each value from 0 to 1. */
export function toPlanes(patches: readonly Uint8Array[], size: number): FloatTensor {
  const pixels = size * size;
  const data = new Float32Array(patches.length * 3 * pixels);
  for (const [at, patch] of patches.entries()) {
    const red = at * 3 * pixels;
    const green = red + pixels;
    const blue = green + pixels;
    for (let i = 0, from = 0; i < pixels; i++, from += 3) {
      data[red + i] = SHARES[patch[from]];
      data[green + i] = SHARES[patch[from + 1]];
      data[blue + i] = SHARES[patch[from + 2]];
    }
  }
  return { data, dims: [patches.length, 3, size, size] };
}
