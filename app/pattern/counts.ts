import type { Bead, ColorEntry, ColorMap } from './types.ts';

/** Counts one more bead; a new colour enters at the end of the map, named after this bead. */
export function countBead(colorMap: ColorMap, bead: Bead): void {
  const entry = colorMap.get(bead.hex);
  if (entry) entry.count++;
  else colorMap.set(bead.hex, { ...bead, count: 1 });
}

/** Counts one bead less; a colour without beads leaves the map. */
export function uncountBead(colorMap: ColorMap, bead: Bead): void {
  const entry = colorMap.get(bead.hex);
  if (entry && --entry.count <= 0) colorMap.delete(bead.hex);
}

export function beadTotal(colorMap: ColorMap): number {
  let total = 0;
  for (const { count } of colorMap.values()) total += count;
  return total;
}

/** Most used first; equal counts in the order in which the colours entered the pattern. */
export const byCount = (colorMap: ColorMap): ColorEntry[] =>
  [...colorMap.values()].sort((one, other) => other.count - one.count);
