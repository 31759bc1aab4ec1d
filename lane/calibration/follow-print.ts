import type { ModelSession } from '../core/sessions.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import { readingClearness } from './reading-direction.ts';

/** Where so many codes are read clearly, the lattice follows them. */
const CLEAR = 0.9;
/** Where hardly any are, something else is wrong. */
const SOME = 0.05;
/** How much more must become clear for the lattice to be stretched. */
const GAIN = 1.15;
const LEAST_GAIN = 0.08;
/** Cells by which the last column or row may lie away from its codes. */
const MOST = 1;
const STEP = 1 / 6;

/**
 * Where colours without lines were measured, codes may stand a little closer or wider, and run out of their cells
 * towards the far end. Stretches an axis so that the codes stay in their cells; the very lattice comes back where that
 * makes them no clearer.
 */
export async function followPrint(
  model: ModelSession,
  image: PixelImage,
  loc: GridGeometry,
  axis: 'X' | 'Y',
): Promise<GridGeometry> {
  const now = await readingClearness(model, image, loc);
  if (now >= CLEAR || now < SOME) return loc;
  const pitch = `pitch${axis}` as const;
  const count = axis === 'X' ? loc.cols : loc.rows;
  let best = { loc, clear: Math.max(GAIN * now, now + LEAST_GAIN) };
  for (let end = -MOST; end <= MOST + STEP / 2; end += STEP) {
    const next = { ...loc, [pitch]: loc[pitch] * (1 + end / count) };
    const clear = await readingClearness(model, image, next);
    if (clear > best.clear) best = { loc: next, clear };
  }
  return best.loc;
}
