import type { EngineContext } from '../../core/context.ts';
import { boxSize, type PixelBox, sharesMostColumns, takeIn } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import type { ChipRow } from './find-strip.ts';
import { findPaperDigits, type PaperPrint } from './paper-digits.ts';

const SMALLEST = 8;
const MOST_DIGITS = 4;
/** With less of the ink in its digits, a number has lost one. */
const WHOLE = 0.9;

const heightOf = (box: PixelBox) => boxSize(box).h;
const widthOf = (box: PixelBox) => boxSize(box).w;

/** Null also where the window's sides cut through print: a part of a number is another number. */
function printIn(image: PixelImage, window: PixelBox): PaperPrint | null {
  if (widthOf(window) < SMALLEST || heightOf(window) < SMALLEST) return null;
  const print = findPaperDigits(image, window);
  const isCut = print?.ink.some((value, i) => value && (i % print.w === 0 || i % print.w === print.w - 1));
  return isCut ? null : print;
}

const isNumber = ({ digits }: PaperPrint) => digits.length > 0 && digits.length <= MOST_DIGITS;

/** The digits on a white band, without the "x" that may stand before them; null when a piece of one may be missing. */
export function digitsInBand(ctx: EngineContext, image: PixelImage, band: PixelBox): PaperPrint | null {
  const print = printIn(image, band);
  if (!print || !isNumber(print) || coverage(print, print.digits) < WHOLE) return null;
  const height = upperMedian(print.digits.map(heightOf));
  const isPrefixed =
    ctx.setting('QTY_S221_XDROP') && print.digits.length > 1 && heightOf(print.digits[0]) < 0.72 * height;
  return wholeNumber(ctx, print, isPrefixed ? print.digits.slice(1) : print.digits);
}

function wholeNumber({ setting }: EngineContext, print: PaperPrint, digits: PixelBox[]): PaperPrint | null {
  const whole = { ...print, digits };
  return !isNumber(whole) || (setting('QTY_S221_FRAG') && hasFragment(digits)) ? null : whole;
}

function hasFragment(digits: readonly PixelBox[]): boolean {
  const height = upperMedian(digits.map(heightOf));
  const width = upperMedian(digits.map(widthOf));
  return digits.slice(1).some((digit) => heightOf(digit) < 0.5 * height || widthOf(digit) < 0.35 * width);
}

/** The digits under a chip in a line of text, without the "x" before them; null when some print wasn't cut out. */
export function digitsInLine(
  ctx: EngineContext,
  image: PixelImage,
  chip: PixelBox,
  { by0, by1 }: ChipRow,
): PaperPrint | null {
  const inset = 0.06 * widthOf(chip);
  const print = printIn(image, {
    x0: Math.round(chip.x0 + inset),
    x1: Math.round(chip.x1 - inset),
    y0: Math.max(0, by0 - 2),
    y1: Math.min(image.h - 1, by1 + 2),
  });
  if (!print) return null;
  let digits = joinOverlapping(print.digits);
  if (print.digits.length > 1) {
    const height = upperMedian(digits.slice(1).map(heightOf));
    if (digits.length > 1 && heightOf(digits[0]) < 0.95 * height) digits = digits.slice(1);
    if (coverage(print, digits) < 0.6) return null;
  }
  return wholeNumber(ctx, print, digits);
}

/** Pieces that stand in the same columns are one broken digit. */
function joinOverlapping(pieces: readonly PixelBox[]): PixelBox[] {
  const joined: PixelBox[] = [];
  for (const piece of pieces) {
    const last = joined.at(-1);
    if (last && sharesMostColumns(last, piece)) takeIn(last, piece);
    else joined.push({ ...piece });
  }
  return joined;
}

/** The share of the ink that lies in columns of some digit. */
function coverage({ ink, w }: PaperPrint, digits: readonly PixelBox[]): number {
  let all = 0;
  let inside = 0;
  for (const [i, value] of ink.entries()) {
    if (!value) continue;
    all++;
    if (digits.some(({ x0, x1 }) => i % w >= x0 && i % w <= x1)) inside++;
  }
  return all ? inside / all : 0;
}
