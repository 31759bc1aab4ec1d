import { bucketsOf } from '../cells/buckets.ts';
import type { CellCodes } from '../cells/cell-codes.ts';
import { normCode } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import type { Legend } from '../legend/legend.ts';
import { looksRatherLike } from './anchors.ts';
import { isMissing, quantitiesOf } from './quantities.ts';

const MIN_TOLERANCE = 2;

/** Codes that differ in their letter or in their number only: what a misreading makes of each other. */
const isAlike = (first: string, second: string): boolean =>
  first[0] === second[0] || first.slice(1) === second.slice(1);

interface Misread {
  /** The code that the key has, and the one that was read in the grid for it. */
  declared: string;
  read: string;
  /** The cells with that code, and their colour. */
  cells: readonly number[];
  colour: Rgb;
}

/**
 * Finds codes that were misread in the key or in the grid: a declared one with hardly a cell, where an undeclared one that
 * reads much like it has about as many cells as were declared. `isLikely` says of a pair whether it is looked for.
 */
function findMisread(
  codes: CellCodes,
  legend: Legend,
  colours: readonly Rgb[],
  isLikely: (pair: Misread) => boolean,
): Misread[] {
  const buckets = bucketsOf(codes, colours);
  const quantities = quantitiesOf(legend);
  const found: Misread[] = [];
  const claimed = new Set<string>();
  for (const [declared, quantity] of quantities) {
    if (!normCode(declared) || !isMissing(buckets.get(declared)?.cells.length, quantity)) continue;
    // With next to nothing declared, any stray misreading would fit.
    if (quantity === null || quantity <= MIN_TOLERANCE) continue;
    let best: Misread | null = null;
    let apart = Math.max(MIN_TOLERANCE, Math.ceil(0.05 * quantity)) + 1;
    for (const { code: read, cells, colour } of buckets.values()) {
      const difference = Math.abs(cells.length - quantity);
      if (difference >= apart || quantities.has(read) || claimed.has(read)) continue;
      const pair = { declared, read, cells, colour };
      if (!isAlike(read, declared) || !isLikely(pair)) continue;
      [best, apart] = [pair, difference];
    }
    if (!best) continue;
    found.push(best);
    claimed.add(best.read);
  }
  return found;
}

const looksAsDeclared = ({ declared, read, colour }: Misread): boolean =>
  looksRatherLike(colour, declared, read);

/** The keys that the legend's reader misread, each with the code that it should be: the cells have that one's colour. */
export const detectMisreadKeys = (
  codes: CellCodes,
  legend: Legend,
  colours: readonly Rgb[],
): Map<string, string> =>
  new Map(
    findMisread(codes, legend, colours, (pair) => !looksAsDeclared(pair)).map(({ declared, read }) => [
      declared,
      read,
    ]),
  );

/** Gives cells the declared code whose colour they have, where all of its cells were misread alike. */
export function renameMisreadCells(codes: CellCodes, legend: Legend, colours: readonly Rgb[]): void {
  for (const { declared, cells } of findMisread(codes, legend, colours, looksAsDeclared))
    for (const cell of cells) codes[cell] = declared;
}
