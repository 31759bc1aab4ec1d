import { type EngineContext, once } from '../core/context.ts';
import { PALETTES } from '../palettes.ts';
import { srgb2labM } from './gate-distance.ts';
import { ciede2000, colourDistance, hexToRgb, type Lab, rgbToLab } from './lab.ts';

/** Which bead colours are too alike to be told apart by colour. */
interface ColourFamilies {
  /** Per code the other code nearest in colour, and its distance. */
  map: ReadonlyMap<string, { nn: string; nnD: number }>;
  /** Colours closer than this are one family. */
  T: number;
  mode: 'near' | 'pair';
  dist(first: string, second: string): number;
}

/** Null when the threshold is no number; colours then never abstain. */
function buildFamilies({ setting }: EngineContext): ColourFamilies | null {
  const T = setting('LEG_FAM_DE');
  if (!Number.isFinite(T)) return null;
  const cie00 = setting('LEG_FAM_METRIC') === 'cie00';
  const toLab = cie00 ? rgbToLab : srgb2labM;
  const distance = cie00 ? ciede2000 : colourDistance;
  const labs = new Map<string, Lab>();
  for (const { name, hex } of PALETTES.mard) labs.set(name, toLab(...hexToRgb(hex)));

  const map = new Map<string, { nn: string; nnD: number }>();
  for (const [name, lab] of labs) {
    let nearest = { nn: '', nnD: Number.POSITIVE_INFINITY };
    for (const [nn, otherLab] of labs) {
      const nnD = nn === name ? Number.POSITIVE_INFINITY : distance(lab, otherLab);
      if (nnD < nearest.nnD) nearest = { nn, nnD };
    }
    map.set(name, nearest);
  }
  return {
    map,
    T,
    mode: setting('LEG_FAM_MODE') === 'pair' ? 'pair' : 'near',
    dist: (first, second) => distance(labs.get(first) as Lab, labs.get(second) as Lab),
  };
}

/** Whether colour alone is too weak a reason to change a printed code from `src` to `dst`. */
export function famAbstain(ctx: EngineContext, src: string, dst: string): boolean {
  const families = ctx.setting('LEG_FAM_GATE') ? once(ctx, buildFamilies) : null;
  const target = families?.map.get(dst);
  if (!families || !target || !families.map.has(src)) return false;
  return (families.mode === 'pair' ? families.dist(src, dst) : target.nnD) < families.T;
}
