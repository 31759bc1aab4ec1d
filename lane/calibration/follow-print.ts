import type { ModelSession } from '../core/sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { CLEAR, readingClearness } from './code-clearness.ts';

/** Where hardly any are, something else is wrong. */
const SOME = 0.05;
/** How much more must become clear for the lattice to be stretched. */
const GAIN = 1.15;
const LEAST_GAIN = 0.08;
/** Codes that run out of their cells are lost at the far end: in the last quarter so many less are clear than in the first. */
const LOST = 0.75;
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
  const [pitch, origin, lines] =
    axis === 'X' ? (['pitchX', 'originX', 'cols'] as const) : (['pitchY', 'originY', 'rows'] as const);
  const count = loc[lines];
  const quarter = Math.ceil(count / 4);
  const clearFrom = (line: number) =>
    readingClearness(model, image, {
      ...loc,
      [origin]: loc[origin] + line * loc[pitch],
      [lines]: quarter,
    });
  if ((await clearFrom(count - quarter)) > LOST * (await clearFrom(0))) return loc;
  let best = { loc, clear: Math.max(GAIN * now, now + LEAST_GAIN) };
  for (let end = -MOST; end <= MOST + STEP / 2; end += STEP) {
    const next = { ...loc, [pitch]: loc[pitch] * (1 + end / count) };
    const clear = await readingClearness(model, image, next);
    if (clear > best.clear) best = { loc: next, clear };
  }
  return best.loc;
}
