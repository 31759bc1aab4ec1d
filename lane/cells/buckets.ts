import { codeKey } from '../colour/codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import { groupBy } from '../math/group.ts';
import type { CellCodes } from './cell-codes.ts';
import { middleColour } from './patch.ts';

/** All cells of one code, with the colour in the middle of theirs. */
export interface Bucket {
  code: string;
  cells: number[];
  colour: Rgb;
}

export type Buckets = ReadonlyMap<string, Bucket>;

/** Those of some cells in which a code was read, by that code. */
export const cellsByCode = (codes: CellCodes, some: Iterable<number> = codes.keys()): Map<string, number[]> =>
  groupBy(some, (i) => (codes[i] ? codeKey(codes[i]) : null));

export function bucketsOf(codes: CellCodes, colours: readonly Rgb[]): Buckets {
  return new Map(
    [...cellsByCode(codes)].map(([code, cells]) => [
      code,
      { code, cells, colour: middleColour(cells.map((i) => colours[i])) },
    ]),
  );
}

/** The bucket nearest in colour among those that `counts` accepts; the first one on ties. */
export function nearestBucket(buckets: Buckets, colour: Rgb, counts: (bucket: Bucket) => boolean) {
  let nearest: Bucket | null = null;
  let apart = Number.POSITIVE_INFINITY;
  for (const bucket of buckets.values()) {
    if (!counts(bucket)) continue;
    const d = colourDistance(colour, bucket.colour);
    if (d < apart) [nearest, apart] = [bucket, d];
  }
  return { nearest, apart };
}

/** Cells that look alike, whatever was read in them, with their mean colour. */
export interface ColourGroup {
  mean: Rgb;
  cells: number[];
}

/** Each cell joins the group whose mean colour is nearest, or starts one when none is nearer than `reach`. */
export function groupByColour(
  cells: readonly number[],
  colours: readonly Rgb[],
  reach: number,
): ColourGroup[] {
  const groups: ColourGroup[] = [];
  for (const cell of cells) {
    const colour = colours[cell];
    let nearest: ColourGroup | undefined;
    let apart = reach;
    for (const group of groups) {
      const distance = colourDistance(colour, group.mean);
      if (distance < apart) [nearest, apart] = [group, distance];
    }
    if (!nearest) {
      groups.push({ mean: colour, cells: [cell] });
      continue;
    }
    const size = nearest.cells.push(cell);
    const [red, green, blue] = nearest.mean;
    nearest.mean = [
      red + (colour[0] - red) / size,
      green + (colour[1] - green) / size,
      blue + (colour[2] - blue) / size,
    ];
  }
  return groups;
}
