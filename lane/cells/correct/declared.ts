import { codeKey, LETTERS } from '../../colour/codes.ts';
import type { EngineContext } from '../../core/context.ts';
import type { Legend } from '../../legend/legend.ts';
import type { CellCodes } from '../cell-codes.ts';
import type { CellLogits } from '../logits.ts';
import { LENGTH_CLASSES, LETTER_CLASSES, NUMBER_CLASSES } from '../model.ts';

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
export const jointScore = ({ L, N, K }: Omit<CellLogits, 'B'>, cell: number, code: ModelCode): number =>
  L[cell * LETTER_CLASSES + code.letter] +
  N[cell * NUMBER_CLASSES + code.number] +
  K[cell * LENGTH_CLASSES + code.length];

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

/** Cells per code, in the order in which the grid shows them first. */
export function countCells(codes: CellCodes): Map<string, number> {
  const counts = new Map<string, number>();
  for (const code of codes) {
    if (code !== null) counts.set(codeKey(code), (counts.get(codeKey(code)) ?? 0) + 1);
  }
  return counts;
}

/** How many beads some printed quantities tell of, and by how many the grid's counts of single colours differ from them. */
export function weighCounts(
  quantities: Iterable<readonly [code: string, quantity: number]>,
  counts: ReadonlyMap<string, number>,
): { printed: number; astray: number } {
  let [printed, astray] = [0, 0];
  for (const [code, quantity] of quantities) {
    printed += quantity;
    astray += Math.abs(quantity - (counts.get(code) ?? 0));
  }
  return { printed, astray };
}

/** The declared quantities by code in normal form; of two keys of one code the first counts. */
export function quantitiesOf(legend: Legend): Map<string, number | null> {
  const quantities = new Map<string, number | null>();
  for (const [key, quantity] of Object.entries(legend)) {
    if (!quantities.has(codeKey(key))) quantities.set(codeKey(key), quantity);
  }
  return quantities;
}

/** A code with hardly a cell of those declared: either its cells were misread, or the key was. */
export const isMissing = (count = 0, quantity: number | null = 0): boolean => count <= 0.05 * (quantity ?? 0);
