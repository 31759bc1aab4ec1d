import { type EngineContext, once } from '../core/context.ts';
import { PALETTES } from '../palettes.ts';
import { gateLab } from './gate-distance.ts';
import { ciede2000, colourDistance, hexToRgb, type Lab, rgbToLab } from './lab.ts';

interface Neighbour {
  code: string;
  distance: number;
}

/** Which bead colours are too alike to be told apart by colour. */
interface ColourFamilies {
  /** Per code the other code nearest in colour, and its distance. */
  nearest: ReadonlyMap<string, Neighbour>;
  /** Colours closer than this are one family. */
  threshold: number;
  mode: 'near' | 'pair';
  distance(first: string, second: string): number;
}

/** Null when the threshold is no number; colours then never abstain. */
function buildFamilies({ setting }: EngineContext): ColourFamilies | null {
  const threshold = setting('LEG_FAM_DE');
  if (!Number.isFinite(threshold)) return null;
  const cie00 = setting('LEG_FAM_METRIC') === 'cie00';
  const toLab = cie00 ? rgbToLab : gateLab;
  const distance = cie00 ? ciede2000 : colourDistance;
  const labs = new Map<string, Lab>();
  for (const { name, hex } of PALETTES.mard) labs.set(name, toLab(...hexToRgb(hex)));

  const nearestTo = new Map<string, Neighbour>();
  for (const [name, lab] of labs) {
    let nearest: Neighbour = { code: '', distance: Number.POSITIVE_INFINITY };
    for (const [code, otherLab] of labs) {
      const apart = code === name ? Number.POSITIVE_INFINITY : distance(lab, otherLab);
      if (apart < nearest.distance) nearest = { code, distance: apart };
    }
    nearestTo.set(name, nearest);
  }
  return {
    nearest: nearestTo,
    threshold,
    mode: setting('LEG_FAM_MODE') === 'pair' ? 'pair' : 'near',
    distance: (first, second) => distance(labs.get(first) as Lab, labs.get(second) as Lab),
  };
}

/** Whether colour alone is too weak a reason to change a printed code to another one. */
export function isColourTooWeak(ctx: EngineContext, from: string, to: string): boolean {
  const families = ctx.setting('LEG_FAM_GATE') ? once(ctx, buildFamilies) : null;
  const target = families?.nearest.get(to);
  if (!families || !target || !families.nearest.has(from)) return false;
  return (families.mode === 'pair' ? families.distance(from, to) : target.distance) < families.threshold;
}
