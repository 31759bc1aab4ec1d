import { isBright } from '../../pattern/colour.ts';
import type { GridData } from '../../pattern/shared-grid.ts';

export interface BeadCount {
  hex: string;
  code: string;
  count: number;
  /** The code is readable in dark letters only. */
  isPale: boolean;
}

const PALE_LUMA = 190;

/** What a shared pattern needs, most used first. */
export const beadCounts = (colorMap: GridData['colorMap']): BeadCount[] =>
  Object.entries(colorMap)
    .map(([hex, { name, count }]) => ({ hex, code: name || hex, count, isPale: isBright(hex, PALE_LUMA) }))
    .sort((one, other) => other.count - one.count);

export const totalOf = (beads: BeadCount[]): number => beads.reduce((sum, { count }) => sum + count, 0);
