import { hexToRgb } from '../../../lane/colour/lab.ts';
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
    .map(([hex, { name, count }]) => ({ hex, code: name || hex, count, isPale: isPale(hex) }))
    .sort((one, other) => other.count - one.count);

function isPale(hex: string): boolean {
  const [red, green, blue] = hexToRgb(hex);
  return 0.299 * red + 0.587 * green + 0.114 * blue > PALE_LUMA;
}

export const totalOf = (beads: BeadCount[]): number => beads.reduce((sum, { count }) => sum + count, 0);
