/** The letters of bead codes, in the order in which the cell models answer them. */
export const LETTERS = 'ABCDEFGHLMPQRTYZ';

/** Nearly all codes are, and every cell of a chart is counted again and again. */
const IS_NORMAL = /^[A-Z][1-9]\d?$/;

/** "H07" and "h7" as "H7"; null for a text that isn't a letter and a number, such as "ZG1". */
export function normCode(text: string): string | null {
  if (IS_NORMAL.test(text)) return text;
  const parts = /^([A-Za-z])0*(\d+)$/.exec(text);
  return parts && parts[1].toUpperCase() + parts[2];
}

/** What a code is counted under: its normal form, or the text itself where it has none. */
export const codeKey = (text: string): string => normCode(text) ?? text;

/** A code as it stands printed in a cell: a number below 10 may have been written with two digits. */
export const printedCode = (letter: number, number: number, twoDigits: boolean): string =>
  LETTERS[letter] + String(number).padStart(twoDigits ? 2 : 1, '0');

/** The bead that a code stands for: the cell models know single letters only, and read the G of "ZG2" as a 6. */
export const beadName = (code: string): string => code.replace(/^Z6(?=[1-8]$)/, 'ZG');
