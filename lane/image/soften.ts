import { onceAPicture } from './once-a-picture.ts';
import { showsStripes, withoutStripes } from './screen-stripes.ts';
import type { PixelImage } from './types.ts';

/** A picture without what only single pixels show, such as a photographed screen's own dots or a camera's noise. */
export const softened = onceAPicture((image): PixelImage => {
  const { rgb, w, h } = showsStripes(image) ? withoutStripes(image) : image;
  return { rgb: mixed(mixed(rgb, 3), 3 * w), w, h };
});

/**
 * Each value with three on both sides of it, `step` apart, the less the further. Where the picture ends, some are mixed
 * with its other side; no chart reaches that far.
 */
function mixed(values: Uint8Array, step: number): Uint8Array {
  const out = values.slice();
  for (let i = 3 * step; i < values.length - 3 * step; i++) {
    const near = values[i - step] + values[i + step];
    const further = values[i - 2 * step] + values[i + 2 * step];
    const far = values[i - 3 * step] + values[i + 3 * step];
    // The weights add up to 27; a division for each byte would take longer.
    out[i] = ((7 * values[i] + 6 * near + 3 * further + far) * PER_27TH) >>> 21;
  }
  return out;
}

const PER_27TH = Math.ceil(2 ** 21 / 27);
