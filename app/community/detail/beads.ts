/*
 * Lists a shared pattern's colours with their bead counts and adds them up.
 */
import type { GridData } from '../../pattern/shared-grid.ts';

export interface BeadCount {
  hex: string;
  /**
   * The colour's name, or its hex when that is empty.
   */
  code: string;
  count: number;
}

/** What a shared pattern needs, most used first. */
export const beadCounts = (colorMap: GridData['colorMap']): BeadCount[] =>
  Object.entries(colorMap)
    .map(([hex, { name, count }]) => ({ hex, code: name || hex, count }))
    .sort((one, other) => other.count - one.count);

/**
 * An empty list gives 0.
 */
export const totalOf = (beads: BeadCount[]): number => beads.reduce((sum, { count }) => sum + count, 0);
