import { CELL } from '../../cells/patch.ts';
import type { Rgb } from '../../colour/lab.ts';
import type { ModelSession } from '../../core/sessions.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import { toPlanes } from '../../image/planes.ts';
import type { CellPatch } from '../../image/types.ts';

/** A digit that may stand at a place, and how probable it is. */
export interface LikelyDigit {
  digit: number;
  sure: number;
}

/** One digit of a printed quantity, with the two next likely ones. */
export interface PrintedDigit extends LikelyDigit {
  likely: LikelyDigit[];
  /** Cut out of print in which digits touch. */
  isCut?: boolean;
}

/** What was read of the quantity printed on or under one chip. */
export interface ChipQuantity {
  code: string;
  /** The chip's colour. */
  body: Rgb;
  /** None on a sum. */
  digits: PrintedDigit[];
  /** The sum of the quantities on several chips of one code. */
  sum?: number;
  /** On the chip, all at once or digit by digit; in a white band right under it; or further below. */
  by: 'whole' | 'glyphs' | 'band' | 'below';
  /** The code that the legend's reader read on this chip. */
  readCode?: string | null;
  /** `code` is `readCode` because the chip's colour named none, or a less likely one. */
  isNamedByCode?: boolean;
}

/** Where the legend's reader read a code. */
export interface CodeBox {
  code: string;
  box: PixelBox;
  /** Its quantity, when the code is a key of the legend as read. */
  quantity: number | null;
}

const DIGITS = 10;
/** From here on a digit is taken as read. */
const SURE = 0.75;
/** From here on a digit may be the printed one when the grid says so. */
const LIKELY = 0.45;

const toThousandths = (share: number): number => Math.round(share * 1000) / 1000;

/** The classes of one row of scores by their probability, among the first `digits` of `classes`. */
export function rankDigits(scores: Float32Array, start: number, classes = DIGITS): PrintedDigit {
  const shares = [...scores.subarray(start, start + classes)];
  const highest = Math.max(...shares);
  const total = shares.reduce((sum, score) => sum + Math.exp(score - highest), 0);
  const ranked = shares
    .slice(0, DIGITS)
    .map((score, digit) => ({ digit, score }))
    .sort((a, b) => b.score - a.score)
    .slice(0, 3)
    .map(({ digit, score }) => ({ digit, sure: toThousandths(Math.exp(score - highest) / total) }));
  return { ...ranked[0], likely: ranked };
}

/** Reads glyph cells as digits, all in one run. */
export async function readDigits(model: ModelSession, cells: readonly CellPatch[]): Promise<PrintedDigit[]> {
  if (!cells.length) return [];
  const { num } = await model.run({ img: toPlanes(cells, CELL) });
  // Models that also read codes know a hundred numbers.
  const classes = num.data.length / cells.length;
  return cells.map((_, i) => rankDigits(num.data, i * classes));
}

export const numberOf = (digits: readonly LikelyDigit[]): number =>
  digits.reduce((number, { digit }) => 10 * number + digit, 0);

export const leastSure = (digits: readonly LikelyDigit[]): number =>
  Math.min(...digits.map(({ sure }) => sure));

/**
 * The quantity that a reading stands for, if any: a wrong one would tell people to buy beads that they don't need, while
 * one left out is only replaced by the grid's own count. `count` is that count, 0 where the grid doesn't show the code.
 */
export function believedQuantity(digits: readonly PrintedDigit[], count: number): number | null {
  const number = numberOf(digits);
  if (leastSure(digits) < SURE) return count && canSpell(digits, count) ? count : null;
  if (!count) return number;
  // One digit is thin evidence, and so are digits that had to be cut apart.
  if (digits.length === 1) return number === count ? number : null;
  const isNear = Math.abs(number - count) <= Math.max(4, 0.015 * count);
  return isNear || !digits.some(({ isCut }) => isCut) ? number : null;
}

/** Whether likely digits, one at each place, make a number. */
function canSpell(digits: readonly PrintedDigit[], number: number): boolean {
  const wanted = String(number).padStart(digits.length, '0');
  return (
    wanted.length === digits.length &&
    digits.every(({ likely }, i) =>
      likely.some(({ digit, sure }) => digit === Number(wanted[i]) && sure >= LIKELY),
    )
  );
}
