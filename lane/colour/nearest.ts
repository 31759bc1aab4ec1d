import { type EngineContext, once } from '../core/context.ts';
import { PALETTES } from '../palettes.ts';
import { ciede2000, hexToRgb, type Lab, rgbToLab } from './lab.ts';

/** The palette's Lab values by code, in palette order, which decides between equally near colours. */
export const BEAD_LABS: ReadonlyMap<string, Lab> = new Map(
  PALETTES.mard.map(({ name, hex }) => [name, rgbToLab(...hexToRgb(hex))]),
);

/** Colours that no real chart has shown yet: nothing is recoded from or to them on colour alone. */
export const UNSEEN_BEADS: ReadonlySet<string> = new Set(['B4', 'B5', 'D15', 'R5']);

interface NearestBead {
  readonly code: string;
  readonly distance: number;
}

const nearestSoFar = ({ setting }: EngineContext) => ({
  limit: setting('CARB_CACHE_MAX'),
  byColour: new Map<number, NearestBead>(),
});

/** The bead nearest to a colour of whole channels, remembered per colour: a chart's colours repeat heavily. */
export function closestBead(ctx: EngineContext, r: number, g: number, b: number): NearestBead {
  const key = (r << 20) | (g << 10) | b;
  const { limit, byColour } = once(ctx, nearestSoFar);
  const known = byColour.get(key);
  if (known) return known;

  const lab = rgbToLab(r, g, b);
  let nearest: NearestBead = { code: '', distance: Number.POSITIVE_INFINITY };
  for (const [code, beadLab] of BEAD_LABS) {
    const distance = ciede2000(lab, beadLab);
    if (distance < nearest.distance) nearest = { code, distance };
  }
  if (byColour.size >= limit) byColour.clear();
  byColour.set(key, nearest);
  return nearest;
}
