import { bucketsOf } from '../cells/buckets.ts';
import type { CellCodes } from '../cells/cell-codes.ts';
import { gateDistance } from '../colour/gate-distance.ts';
import type { Rgb } from '../colour/lab.ts';
import { MARD } from '../colour/mard.ts';
import { isNearWhite } from '../colour/shade.ts';

const MIN_CELLS = 8;

/** The colours of codes with cells enough to know them by. */
export const anchorColours = (codes: CellCodes, colours: readonly Rgb[]): Map<string, Rgb> =>
  new Map(
    [...bucketsOf(codes, colours).values()].flatMap(({ code, cells, colour }) =>
      cells.length >= MIN_CELLS && !isNearWhite(colour) ? [[code, colour] as const] : [],
    ),
  );

/** Whether cells of a colour are rather the bead `other` than the bead `own`; false when either is unknown. */
export function looksRatherLike(colour: Rgb, other: string, own: string): boolean {
  const [first, second] = [MARD.get(other), MARD.get(own)];
  return !!first && !!second && gateDistance(colour, first) < gateDistance(colour, second);
}
