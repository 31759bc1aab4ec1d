import { LETTERS, normCode } from '../colour/codes.ts';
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

/** The line model knows capitals only: this is what it makes of "pcs". */
const PIECES = ' ?PC[0-9C]*';
const ENTRY = new RegExp(
  `^([${LETTERS}]\\d{1,2})?(?:(^|[ ?]*[ ?(x]) *x? *\\(?(\\d{1,5})\\)?(?:${PIECES})?)?[ ?(]*$`,
);

/** "H07 (12)" is a code and a quantity, "x12" a quantity, "H07 (" a code whose line goes on; other print says neither. */
export function wordsOf(text: string): Words {
  const parts = ENTRY.exec(text);
  if (!parts) return { code: null, quantity: null };
  const [, code, , number] = parts;
  return { code: code ? normCode(code) : null, quantity: number ? Number(number) : null };
}
