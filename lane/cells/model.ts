import { LETTERS, printedCode } from '../colour/codes.ts';
import type { ModelSession } from '../core/sessions.ts';
import { toPlanes } from '../image/planes.ts';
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

export async function scoreCells(
  model: ModelSession,
  patches: readonly CellPatch[],
  size: number,
): Promise<CellScores> {
  const { letter, num, len, blank } = await model.run({ img: toPlanes(patches, size) });
  return { letter: letter.data, num: num.data, len: len.data, blank: blank?.data ?? null };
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
