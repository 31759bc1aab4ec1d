import type { Rgb } from '../colour/lab.ts';
import { countEach } from '../math/group.ts';
import type { CellCodes } from './cell-codes.ts';
import { areOneColour } from './patch.ts';

/** Beads of so many codes never all look alike, but for a few that were misread. */
const DIFFERENT = 4;
const MOST_ALIKE = 0.5;

/**
 * Whether what was read as the codes of some cells are numbers, such as a ruler's or each column's beads: many different
 * ones stand on one colour.
 */
export function areNumbers(codes: CellCodes, colours: readonly Rgb[]): boolean {
  const counts = countEach(codes);
  if (counts.size < DIFFERENT || Math.max(...counts.values()) > MOST_ALIKE * codes.length) return false;
  return areOneColour(colours);
}
