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
  likeliest: readonly number[];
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
  topLetter: LETTERS[bestClass(bar.letters, 0, LETTER_CLASSES)],
  likeliest: ranked(bar.numbers, NUMBERS),
});

export const letterChoices = ({ letters }: StripBar): string[] =>
  ranked(letters, 2).map((letter) => LETTERS[letter]);

export const numberIn = (code: string): number => Number(code.slice(1));

/** How well a bar's print says a code; null for one that no model can say. */
export function printScore({ letters, numbers }: StripBar, code: string): number | null {
  const letter = LETTERS.indexOf(code[0]);
  const number = numberIn(code);
  return letter < 0 || !(number < NUMBER_CLASSES) ? null : letters[letter] + numbers[number];
}

/** Whether the print may well say just this code. */
export const isPlausible = ({ topLetter, likeliest }: Candidate, code: string): boolean =>
  code[0] === topLetter && likeliest.slice(0, PLAUSIBLE).includes(numberIn(code));

/** Codes of many cells find their bar by colour; those of a few cells get some help. */
export function gridBonus(bar: Candidate, code: string, { counts, many }: GridEvidence): number {
  const cells = counts.get(code) ?? 0;
  return cells >= SOME && cells < many && isPlausible(bar, code) ? BONUS : 0;
}
