import { update } from '../core/update.ts';
import { PALETTES } from '../palettes.ts';
import { hexToRgb, type Rgb } from './lab.ts';

/** The beads that charts name, by code, in palette order, which decides between equally near colours. */
export const MARD: ReadonlyMap<string, Rgb> = new Map(
  PALETTES.mard.map(({ name, hex }) => [name, hexToRgb(hex)]),
);

/** The beads of the common families; of the others charts use few, and misreadings name them more often. */
export const COMMON_MARD: ReadonlyMap<string, Rgb> = new Map(
  [...MARD].filter(([name]) => /^[A-H]\d{1,2}$/.test(name)),
);

export interface NearestTwo {
  code: string;
  distance: number;
  /** The distance of the second nearest. */
  second: number;
}

/** The bead nearest to a colour, and how far the next one is; null when there is none to choose from. */
export function nearestTwo(
  beads: Iterable<readonly [string, Rgb]>,
  distanceTo: (bead: Rgb) => number,
): NearestTwo | null {
  const nearest: NearestTwo = {
    code: '',
    distance: Number.POSITIVE_INFINITY,
    second: Number.POSITIVE_INFINITY,
  };
  for (const [code, bead] of beads) {
    const distance = distanceTo(bead);
    if (distance < nearest.distance) update(nearest, { code, distance, second: nearest.distance });
    else if (distance < nearest.second) nearest.second = distance;
  }
  return nearest.code ? nearest : null;
}
