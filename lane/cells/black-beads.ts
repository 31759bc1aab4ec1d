import { LETTERS, printedCode } from '../colour/codes.ts';
import type { Rgb } from '../colour/lab.ts';
import { luma601 } from '../image/luma.ts';
import type { CellPatch } from '../image/types.ts';
import type { CellCodes } from './cell-codes.ts';
import { isBlank, isPlain } from './crop.ts';
import { type CellLogits, storeKnown } from './logits.ts';

/** No other bead is as dark … */
const BLACK_BELOW = 14;
/** … and no paper that charts are printed on in black. */
const PAPER_ABOVE = 128;
/** On darker paper so many empty cells must show that those aren't black. */
const ENOUGH = 12;
/** Print in white would show on nearly all of them. */
const NEARLY_ALL = 0.9;

/** The code of the black bead. */
const [letter, number] = [LETTERS.indexOf('H'), 7];

interface BlackBeads {
  cells: readonly CellPatch[];
  colours: readonly Rgb[];
  codes: CellCodes;
  logits: CellLogits | null;
}

/**
 * Charts printed in black on every colour have black beads without any print that could be seen: gives these their code.
 * Beside the grid's `inner` cells a dark page is as black.
 */
export function nameBlackBeads(
  { cells, colours, codes, logits }: BlackBeads,
  paper: Rgb,
  inner: readonly number[] = [...codes.keys()],
): void {
  const isBlack = (i: number) => luma601(...colours[i]) < BLACK_BELOW;
  const isEmpty = (i: number) => !isBlack(i) && codes[i] === null && isPlain(cells[i], colours[i]);
  const isDark = luma601(...paper) < PAPER_ABOVE;
  const places = isDark ? inner : [...codes.keys()];
  if (isDark && places.filter(isEmpty).length < ENOUGH) return;
  const black = places.filter(isBlack);
  // Their corners may be rounded.
  const unprinted = black.filter((i) => isBlank(cells[i], colours[i]));
  if (unprinted.length < NEARLY_ALL * black.length) return;
  for (const i of unprinted) {
    codes[i] = printedCode(letter, number, false);
    if (logits) storeKnown(logits, i, letter, number);
  }
}
