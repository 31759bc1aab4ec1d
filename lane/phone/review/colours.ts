import { bucketsOf } from '../../cells/buckets.ts';
import { codeKey } from '../../colour/codes.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { TextReview } from './review.ts';

export interface KnownCode {
  code: string;
  /** How many cells show it, and their colour. */
  cells: number;
  colour: Rgb;
}

/** The codes of the grid with the colours of their cells, as they are now. */
export const codesOnGrid = ({ codes, colours }: TextReview): Map<string, KnownCode> =>
  new Map(
    [...bucketsOf(codes, colours).values()].map(({ code, cells, colour }) => [
      code,
      { code, cells: cells.length, colour },
    ]),
  );

/** With fewer cells than this a code is rather known by its block in the key. */
const FEWEST_CELLS = 3;

export function colourOf(
  review: TextReview,
  grid: ReadonlyMap<string, KnownCode>,
  code: string,
): Rgb | undefined {
  const shown = grid.get(code);
  return shown && shown.cells >= FEWEST_CELLS ? shown.colour : (review.legend.blockOf?.[code] ?? undefined);
}

/** Gives all cells of a code another one, or none, and answers how many. */
export function recode({ codes }: TextReview, from: string, to: string | null): number {
  let moved = 0;
  for (const [i, code] of codes.entries()) {
    if (code === null || codeKey(code) !== from) continue;
    codes[i] = to;
    moved++;
  }
  return moved;
}
