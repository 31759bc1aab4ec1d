import { LETTERS, printedCode } from '../colour/codes.ts';
import type { ModelSession } from '../core/sessions.ts';
import { toPlanes } from '../image/planes.ts';
import { distinctPatches } from '../image/same-patches.ts';
import type { CellPatch } from '../image/types.ts';

export const LETTER_CLASSES = LETTERS.length;
export const NUMBER_CLASSES = 100;
export const LENGTH_CLASSES = 2;

/** What a cell model says about a batch of cells: raw scores per class, cell after cell. */
export interface CellScores {
  letter: Float32Array;
  num: Float32Array;
  /** Whether a number is printed with one digit or two. */
  len: Float32Array;
  /** Whether a cell holds a bead or nothing; null from a model that doesn't judge that. */
  blank: Float32Array | null;
}

/** The model reads each different cell once. */
export async function scoreCells(
  model: ModelSession,
  patches: readonly CellPatch[],
  size: number,
): Promise<CellScores> {
  const { patches: different, places } = distinctPatches(patches);
  const { letter, num, len, blank } = await model.run({ img: toPlanes(different, size) });
  const each = (scores: Float32Array, classes: number) =>
    different.length === patches.length ? scores : spread(scores, classes, places);
  return {
    letter: each(letter.data, LETTER_CLASSES),
    num: each(num.data, NUMBER_CLASSES),
    len: each(len.data, LENGTH_CLASSES),
    blank: blank ? each(blank.data, 2) : null,
  };
}

/** The scores of the entry at each place. */
function spread(scores: Float32Array, classes: number, places: Int32Array): Float32Array {
  const all = new Float32Array(places.length * classes);
  for (const [i, place] of places.entries()) {
    all.set(scores.subarray(place * classes, (place + 1) * classes), i * classes);
  }
  return all;
}

/** How surely a cell of the batch is empty, 0 to 1; null from a model that doesn't judge that. */
export function blankProbability({ blank }: CellScores, cell: number): number | null {
  return blank && 1 / (1 + Math.exp(blank[2 * cell] - blank[2 * cell + 1]));
}

/** The class with the highest of `classes` scores from `start` on; the lowest class on ties. */
export function bestClass(scores: Float32Array, start: number, classes: number): number {
  let best = 0;
  for (let i = 1; i < classes; i++) if (scores[start + i] > scores[start + best]) best = i;
  return best;
}

/** The code that a cell of the batch reads as, in the form in which it is printed. */
export function codeOf({ letter, num, len }: CellScores, cell: number): string {
  return printedCode(
    bestClass(letter, cell * LETTER_CLASSES, LETTER_CLASSES),
    bestClass(num, cell * NUMBER_CLASSES, NUMBER_CLASSES),
    bestClass(len, cell * LENGTH_CLASSES, LENGTH_CLASSES) === 1,
  );
}
