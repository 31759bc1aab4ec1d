import { normCode } from '../colour/codes.ts';
import { MARD } from '../colour/mard.ts';

/** A legend's code in normal form: "h07" as "H7"; null for a text that isn't a letter and one or two digits. */
export const keyCode = (text: string): string | null =>
  /^[A-Za-z]0*\d{1,2}$/.test(text) ? normCode(text) : null;

/** Like `keyCode`, but only of beads that exist. */
export function beadCode(text: string): string | null {
  const code = keyCode(text);
  return code && MARD.has(code) ? code : null;
}

/** A cell's code; where only digits can stand, letters that look like one are taken for it. */
export function cellCode(text: string): string | null {
  const match = /^\s*([A-Za-z])\s*([0-9OoQqDdIiLl]{1,2})\s*$/.exec(text);
  const digits = match?.[2].replace(/[OQD]/gi, '0').replace(/[IL]/gi, '1');
  return match && match[1].toUpperCase() + Number(digits);
}
