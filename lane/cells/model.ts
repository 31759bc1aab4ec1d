import { LETTERS, printedCode } from '../colour/codes.ts';
import { hexToRgb } from '../colour/lab.ts';
import type { ModelSession } from '../core/sessions.ts';
import { toPlanes } from '../image/planes.ts';
import { distinctPatches } from '../image/same-patches.ts';
import type { CellPatch } from '../image/types.ts';
import { PALETTES } from '../palettes.ts';
import { CELL } from './patch.ts';

export const LETTER_CLASSES = LETTERS.length;
export const NUMBER_CLASSES = 100;
export const LENGTH_CLASSES = 2;

/** The beads that a cell can hold, by what a model answers for them. */
export const BEADS = PALETTES.mard.flatMap(({ name, hex }) => {
  const letter = LETTERS.indexOf(name[0]);
  const number = Number(name.slice(1));
  return letter < 0 || Number.isNaN(number) ? [] : [{ letter, number, colour: hexToRgb(hex) }];
});

/** How well print says each letter and each number: raw scores per class, cell after cell. */
export interface CodeScores {
  letters: Float32Array;
  numbers: Float32Array;
}

/** How well it says a code in the form in which it is printed. */
export interface PrintScores extends CodeScores {
  /** Whether a number has one digit or two. */
  lengths: Float32Array;
}

/** What a cell model says about a batch of cells. */
export interface CellScores extends PrintScores {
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
  const scores = { letters: letter.data, numbers: num.data, lengths: len.data, blank: blank?.data ?? null };
  if (different.length === patches.length) return scores;
  const each = createScores(patches.length, blank !== undefined);
  for (const [i, place] of places.entries()) copyScores(scores, place, each, i);
  return each;
}

/** Scores any number of cells, `most` at a time: each comes with its place among the scores of those. */
export async function* scoreInBatches(
  model: ModelSession,
  cells: readonly number[],
  crop: (cell: number) => CellPatch,
  most: number,
): AsyncGenerator<[cell: number, scores: CellScores, at: number]> {
  for (let start = 0; start < cells.length; start += most) {
    const batch = cells.slice(start, start + most);
    const scores = await scoreCells(
      model,
      batch.map((cell) => crop(cell)),
      CELL,
    );
    for (const [at, cell] of batch.entries()) yield [cell, scores, at];
  }
}

export const createPrintScores = (cells: number): PrintScores => ({
  letters: new Float32Array(cells * LETTER_CLASSES),
  numbers: new Float32Array(cells * NUMBER_CLASSES),
  lengths: new Float32Array(cells * LENGTH_CLASSES),
});

export const createScores = (cells: number, judgesBlanks: boolean): CellScores => ({
  ...createPrintScores(cells),
  blank: judgesBlanks ? new Float32Array(cells * 2) : null,
});

/** Copies what is said of a cell to the place of another. */
export function copyScores(from: CellScores, cell: number, to: CellScores, place: number): void {
  copyPrintScores(from, cell, to, place);
  if (from.blank && to.blank) copyClasses(from.blank, cell, to.blank, place, 2);
}

/** Copies what is said of a cell's print to the place of another. */
export function copyPrintScores(from: PrintScores, cell: number, to: PrintScores, place: number): void {
  copyClasses(from.letters, cell, to.letters, place, LETTER_CLASSES);
  copyClasses(from.numbers, cell, to.numbers, place, NUMBER_CLASSES);
  copyClasses(from.lengths, cell, to.lengths, place, LENGTH_CLASSES);
}

function copyClasses(
  from: Float32Array,
  cell: number,
  to: Float32Array,
  place: number,
  classes: number,
): void {
  for (let i = 0; i < classes; i++) to[place * classes + i] = from[cell * classes + i];
}

/** How surely a cell of the batch is empty, 0 to 1; null from a model that doesn't judge that. */
export function blankProbability({ blank }: CellScores, cell: number): number | null {
  return blank && 1 / (1 + Math.exp(blank[2 * cell] - blank[2 * cell + 1]));
}

/** The class with the highest of `classes` scores from `start` on; the lowest class on ties. */
export function bestClass(scores: Float32Array | Float64Array, start: number, classes: number): number {
  let best = 0;
  for (let i = 1; i < classes; i++) if (scores[start + i] > scores[start + best]) best = i;
  return best;
}

/** The classes of a code. */
export interface CodeClasses {
  letter: number;
  number: number;
}

/** What a cell's print says, be it a bead's code or none. */
export const classesOf = ({ letters, numbers }: CodeScores, cell: number): CodeClasses => ({
  letter: bestClass(letters, cell * LETTER_CLASSES, LETTER_CLASSES),
  number: bestClass(numbers, cell * NUMBER_CLASSES, NUMBER_CLASSES),
});

/** The code that a cell reads as, in its normal form. */
export function normalCodeOf(scores: CodeScores, cell: number): string {
  const { letter, number } = classesOf(scores, cell);
  return printedCode(letter, number, false);
}

/** The code that a cell reads as, in the form in which it is printed. */
export function codeOf(scores: PrintScores, cell: number): string {
  const { letter, number } = classesOf(scores, cell);
  const length = bestClass(scores.lengths, cell * LENGTH_CLASSES, LENGTH_CLASSES);
  return printedCode(letter, number, length === 1);
}
