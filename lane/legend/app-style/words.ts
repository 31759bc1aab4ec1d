import { LETTERS, normCode } from '../../colour/codes.ts';

/** What the words of one block say. */
export interface Said {
  code: string | null;
  quantity: number | null;
}

const CODE = new RegExp(`^[${LETTERS}]\\d{1,2}$`);
const CODE_AND_QUANTITY = new RegExp(`^([${LETTERS}]\\d{1,2})(\\d{1,4})$`);
const QUANTITY = /^\d{1,4}$/;

/**
 * Finds a code and a quantity among words in their order. Print that isn't either, such as a bracket read as a letter,
 * may hide the quantity of a big block: then its longest run of digits counts.
 */
export function sayingOf(words: readonly string[], isBig: boolean): Said {
  let code: string | null = null;
  let codeWord: string | null = null;
  let quantity: string | null = null;
  const isLonger = (digits: string) => quantity === null || digits.length > String(Number(quantity)).length;
  for (const word of words) {
    const both = CODE_AND_QUANTITY.exec(word);
    if (!code && (CODE.test(word) || both)) {
      code = normCode(both && !CODE.test(word) ? both[1] : word);
      codeWord = word;
      if (CODE.test(word)) continue;
    }
    const digits = both ? both[2] : QUANTITY.test(word) ? word : null;
    if (digits && isLonger(digits)) quantity = digits;
  }
  if (isBig && code && quantity === null) {
    const runs = words.filter((word) => word !== codeWord).flatMap((word) => word.match(/\d+/g) ?? []);
    const longest = runs.reduce((best, run) => (run.length > best.length ? run : best), '');
    if (QUANTITY.test(longest)) quantity = longest;
  }
  return { code, quantity: quantity === null ? null : Number(quantity) };
}
