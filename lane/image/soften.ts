import type { PixelImage } from './types.ts';

/** Several searches look at the same picture one after the other. */
const known = new WeakMap<Uint8Array, PixelImage>();

/** A picture without what only single pixels show, such as a photographed screen's own dots or a camera's noise. */
export function softened({ rgb, w, h }: PixelImage): PixelImage {
  const soft = known.get(rgb) ?? { rgb: mixed(mixed(rgb, 3), 3 * w), w, h };
  known.set(rgb, soft);
  return soft;
}

/**
 * Each value with three on both sides of it, `step` apart, the less the further. Where the picture ends, some are mixed
 * with its other side; no chart reaches that far.
 */
export function mixed<Values extends Uint8Array | Float32Array>(values: Values, step: number): Values {
  const out = values.slice() as Values;
  for (let i = 3 * step; i < values.length - 3 * step; i++) {
    const near = values[i - step] + values[i + step];
    const further = values[i - 2 * step] + values[i + 2 * step];
    const far = values[i - 3 * step] + values[i + 3 * step];
    out[i] = (7 * values[i] + 6 * near + 3 * further + far) / 27;
  }
  return out;
}
