import { LETTERS, normCode } from '../../colour/codes.ts';
import type { PrintedLine } from './print.ts';
import type { ReadLine } from './spell.ts';

/** A printed line with what it says. */
export type Wording = PrintedLine &
  ReadLine & {
    /** The code whose quantity the line must be, where its place tells. */
    of?: Wording;
  };

export interface Words {
  code: string | null;
  quantity: number | null;
}

/** The line model knows capitals only: "PC5", "PDC5" or "P68" is what it makes of "pcs". No chart has such a code. */
const PIECES = ' ?P(?:[CD]|[3-9]\\d)[0-9CD]*';
/** Some legends add each colour's share of all beads: "26 (12.9%)". */
const SHARE = ' ?\\([0-9 ?]+\\)?';
const ENTRY = new RegExp(
  `^([${LETTERS}]\\d{1,2})?(?:(^|[ ?]*[ ?(x]) *x? *\\(?(\\d{1,5})\\)?(?:${PIECES}|${SHARE})?)?[ ?(]*$`,
);
const UP_TO_QUANTITY = new RegExp(`^((?:[${LETTERS}]\\d{1,2})?\\D*)\\d+`);

/** "H07 (12)" is a code and a quantity, "x12" a quantity, "H07 (" a code whose line goes on; other print says neither. */
export function wordsOf(text: string): Words {
  const parts = ENTRY.exec(text);
  if (!parts) return { code: null, quantity: null };
  const [, code, , number] = parts;
  return { code: code ? normCode(code) : null, quantity: number ? Number(number) : null };
}

/** The same print with another quantity. */
export const withQuantity = (text: string, quantity: number): string =>
  text.replace(UP_TO_QUANTITY, (_, before: string) => before + quantity);
