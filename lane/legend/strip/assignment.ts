import { bestClass, LETTER_CLASSES, NUMBER_CLASSES } from '../../cells/model.ts';
import { LETTERS } from '../../colour/codes.ts';
import type { StripBar } from './read-strip.ts';

/** What the grid says about the codes that bars may have. */
export interface GridEvidence {
  /** Cells by code in normal form, in the order in which the grid shows them first. */
  counts: ReadonlyMap<string, number>;
  /** From so many cells on a code is one of the chart's main colours. */
  many: number;
}

/** A bar with the code that it was given. */
export interface Candidate extends StripBar {
  code: string | null;
  /** It has the code by its colour: print doesn't take it away again. */
  isSure: boolean;
  topLetter: string;
  /** The likeliest numbers, best first. */
  numbers: readonly number[];
}

const SOME = 20;
const BONUS = 2;
const NUMBERS = 8;
/** A number among the first few is one that the print may well show. */
export const PLAUSIBLE = 5;

const ranked = (scores: Float32Array, most: number): number[] =>
  [...scores.keys()].sort((a, b) => scores[b] - scores[a] || a - b).slice(0, most);

export const candidateOf = (bar: StripBar): Candidate => ({
  ...bar,
  code: null,
  isSure: false,
  topLetter: LETTERS[bestClass(bar.L, 0, LETTER_CLASSES)],
  numbers: ranked(bar.N, NUMBERS),
});

export const letterChoices = ({ L }: StripBar): string[] => ranked(L, 2).map((letter) => LETTERS[letter]);

export const numberIn = (code: string): number => Number(code.slice(1));

/** How well a bar's print says a code; null for one that no model can say. */
export function printScore({ L, N }: StripBar, code: string): number | null {
  const letter = LETTERS.indexOf(code[0]);
  const number = numberIn(code);
  return letter < 0 || !(number < NUMBER_CLASSES) ? null : L[letter] + N[number];
}

/** Whether the print may well say just this code. */
export const isPlausible = ({ topLetter, numbers }: Candidate, code: string): boolean =>
  code[0] === topLetter && numbers.slice(0, PLAUSIBLE).includes(numberIn(code));

/** Codes of many cells find their bar by colour; those of a few cells get some help. */
export function gridBonus(bar: Candidate, code: string, { counts, many }: GridEvidence): number {
  const cells = counts.get(code) ?? 0;
  return cells >= SOME && cells < many && isPlausible(bar, code) ? BONUS : 0;
}
