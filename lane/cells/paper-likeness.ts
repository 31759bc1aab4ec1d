import { colourDistance, type Rgb } from '../colour/lab.ts';
import { median } from '../math/numeric.ts';
import type { CellRead } from './cell-codes.ts';
import { middleColour } from './patch.ts';

/** Fewer empty cells don't tell what paper looks like; any cell may be of its colour then. */
const ENOUGH = 12;
const MAYBE = 0.5;
/** Paper is never taken for evener, in levels. */
const EVENEST = 15;

/** Tells how much a colour is like that of the cells that were found empty, 0 to 1. */
export function paperLikeness({
  codes,
  medians,
}: Pick<CellRead, 'codes' | 'medians'>): (colour: Rgb) => number {
  const empty = medians.filter((_, i) => codes[i] === null);
  if (empty.length < ENOUGH) return () => MAYBE;
  const paper = middleColour(empty);
  const usual = Math.max(EVENEST, median(empty.map((colour) => colourDistance(colour, paper))));
  return (colour) => 1 / (1 + 0.5 * (colourDistance(colour, paper) / usual) ** 2);
}
