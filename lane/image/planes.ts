import type { FloatTensor } from '../core/sessions.ts';

/** Square patches of R, G, B bytes as the models take them: plane by plane, each value from 0 to 1. */
export function toPlanes(patches: readonly Uint8Array[], size: number): FloatTensor {
  const pixels = size * size;
  const data = new Float32Array(patches.length * 3 * pixels);
  let to = 0;
  for (const patch of patches) {
    for (let channel = 0; channel < 3; channel++) {
      for (let i = channel; i < pixels * 3; i += 3) data[to++] = patch[i] / 255;
    }
  }
  return { data, dims: [patches.length, 3, size, size] };
}
