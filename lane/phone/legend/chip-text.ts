import { MARD } from '../../colour/mard.ts';
import { countEach } from '../../math/group.ts';

/* What the text reader makes of a chip's print: look-alikes are put right where only a digit or a letter can stand. */

const DIGIT_LIKE = '0-9OoQqDdIiLlSsBb';
const DIGITS: Record<string, string> = {
  ...Object.fromEntries([...'OoQqDd'].map((letter) => [letter, '0'])),
  ...Object.fromEntries([...'IiLl'].map((letter) => [letter, '1'])),
  ...Object.fromEntries([...'Ss'].map((letter) => [letter, '5'])),
  ...Object.fromEntries([...'Bba'].map((letter) => [letter, '8'])),
  G: '6',
};
/** A round G looks like a nought, and no code begins with O. */
const LETTERS: Record<string, string> = { '€': 'E', 0: 'G', O: 'G', o: 'G' };

const CODE = new RegExp(`^\\s*([A-Za-z€0])\\s*0*([${DIGIT_LIKE}Ga]{1,3})\\s*$`);
const BOTH = new RegExp(
  `^\\s*([A-Za-z€0])\\s*([${DIGIT_LIKE}Ga]{1,3})\\s*[(（xX*＊×\\s.,;]\\s*([${DIGIT_LIKE}]{1,5})\\s*\\)?`,
);
const NUMBER = new RegExp(`[${DIGIT_LIKE}]{1,5}`);

const digitsOf = (text: string): string =>
  [...text].map((character) => DIGITS[character] ?? character).join('');

function codeOf(letter: string, digits: string): string | null {
  const number = digitsOf(digits);
  return number.length <= 2 ? (LETTERS[letter] ?? letter.toUpperCase()) + Number(number) : null;
}

export interface ChipReading {
  code: string;
  qty: number;
}

/** "A5" from the print of a code alone. */
export function chipCode(text: string): string | null {
  const match = CODE.exec(text);
  return match && codeOf(match[1], match[2]);
}

/** A5 with 36 from "A5(36)". */
export function chipCodeAndQuantity(text: string): ChipReading | null {
  const match = BOTH.exec(text);
  const code = match && codeOf(match[1], match[2]);
  const quantity = match && digitsOf(match[3]);
  return code && quantity && quantity.length <= 4 ? { code, qty: Number(quantity) } : null;
}

export function chipQuantity(text: string): number | null {
  const match = NUMBER.exec(text);
  return match && Number(digitsOf(match[0]));
}

/** What was proposed most often; of equals the smallest number, or the text that came first. */
export function mostOften<Value extends string | number>(proposals: readonly (Value | null)[]): Value | null {
  const ranked = [...countEach(proposals)].sort(
    ([a, votes], [b, others]) =>
      others - votes || (typeof a === 'number' && typeof b === 'number' ? a - b : 0),
  );
  return ranked[0]?.[0] ?? null;
}

/** Gives a quantity back the digits that its code swallowed: C34 with 52 is C3 with 452, as no bead is called C34. */
export function partedAgain({ code, qty }: ChipReading, mostBeads: number): ChipReading | null {
  if (MARD.has(code)) return null;
  for (let length = 2; length < code.length; length++) {
    const parted = { code: code.slice(0, length), qty: Number(code.slice(length) + qty) };
    if (MARD.has(parted.code) && parted.qty >= 1 && parted.qty <= mostBeads) return parted;
  }
  return null;
}
