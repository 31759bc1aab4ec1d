import type { CellLogits } from '../cells/logits.ts';
import { LENGTH_CLASSES, LETTER_CLASSES, NUMBER_CLASSES, type PrintScores } from '../cells/model.ts';
import { LETTERS } from '../colour/codes.ts';
import type { EngineContext } from '../core/context.ts';

/** A code as a cell model answers it: one class for its letter, its number, and the digits that it is printed with. */
export interface ModelCode {
  code: string;
  letter: number;
  number: number;
  length: number;
}

/** Null for a text that no cell model can answer, such as "ZG1". */
export function modelCode(code: string): ModelCode | null {
  const letter = LETTERS.indexOf(code[0]);
  const digits = code.slice(1);
  if (letter < 0 || !/^\d{1,2}$/.test(digits)) return null;
  return { code, letter, number: Number(digits), length: digits.length - 1 };
}

export const modelCodes = (codes: Iterable<string>): ModelCode[] =>
  [...codes].flatMap((code) => modelCode(code) ?? []);

/** How well a cell's print fits a code, in raw scores: they compare codes of one cell, not cells with each other. */
export const jointScore = (
  { letters, numbers, lengths }: PrintScores,
  cell: number,
  code: ModelCode,
): number =>
  letters[cell * LETTER_CLASSES + code.letter] +
  numbers[cell * NUMBER_CLASSES + code.number] +
  lengths[cell * LENGTH_CLASSES + code.length];

/** Whether a cell's print speaks so clearly for one code and against another that colours and counts don't matter. */
export function insists(
  { setting }: EngineContext,
  logits: CellLogits | null,
  cell: number,
  own: string,
  other: string,
): boolean {
  const [first, second] = [modelCode(own), modelCode(other)];
  if (!logits || !first || !second) return false;
  return jointScore(logits, cell, first) - jointScore(logits, cell, second) > setting('CD_APPEAL_MARGIN');
}
