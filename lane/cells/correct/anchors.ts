import type { Rgb } from '../../colour/lab.ts';
import { bucketsOf } from '../buckets.ts';
import type { CellCodes } from '../read.ts';

const MIN_CELLS = 8;

/** Whether a colour is too near to paper's to tell anything. */
export const isNearWhite = (colour: Rgb): boolean => colour.every((channel) => channel > 235);

/** The colours of codes with cells enough to know them by. */
export const anchorColours = (codes: CellCodes, colours: readonly Rgb[]): Map<string, Rgb> =>
  new Map(
    [...bucketsOf(codes, colours).values()].flatMap(({ code, cells, colour }) =>
      cells.length >= MIN_CELLS && !isNearWhite(colour) ? [[code, colour] as const] : [],
    ),
  );
