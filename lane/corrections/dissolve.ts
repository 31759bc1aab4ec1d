import type { Bucket } from '../cells/buckets.ts';
import type { CellCodes } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import type { Legend } from '../legend/legend.ts';

/** So many of a code's cells must have the colour of another one for it to be a misreading. */
const EXPLAINED = 0.6;

/** The nearest in colour among codes that are beyond doubt, if one lies within reach. */
export function homeOf(colour: Rgb, anchors: readonly Bucket[], reach: number): Bucket | null {
  let home: Bucket | null = null;
  let apart = Number.POSITIVE_INFINITY;
  for (const anchor of anchors) {
    const distance = colourDistance(colour, anchor.colour);
    if (distance < apart) [home, apart] = [anchor, distance];
  }
  return apart <= reach ? home : null;
}

/**
 * Gives a misread code's cells to the codes whose colour they have, empties the others, and adds them to the quantities of
 * the key. Answers false, and changes nothing, when too few of the cells are explained so.
 */
export function dissolve(
  { cells }: Bucket,
  anchors: readonly Bucket[],
  { codes, colours }: { codes: CellCodes; colours: readonly Rgb[] },
  declared: Legend,
  { reach, share = EXPLAINED }: { reach: number; share?: number },
): boolean {
  const homes = cells.map((cell) => homeOf(colours[cell], anchors, reach));
  const explained = homes.filter((home) => home !== null);
  if (!anchors.length || explained.length < share * cells.length) return false;
  for (const [i, cell] of cells.entries()) codes[cell] = homes[i]?.code ?? null;
  for (const { code } of explained) {
    const key = Object.keys(declared).find((one) => codeKey(one) === code);
    if (key) declared[key] = (declared[key] ?? 0) + 1;
  }
  return true;
}
