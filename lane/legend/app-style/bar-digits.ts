import { cutDigits } from '../../glyph/cut-digits.ts';
import { glyphCell } from '../../glyph/glyph-cell.ts';
import { inkComponents } from '../../glyph/ink.ts';
import { minorityInk } from '../../glyph/minority-ink.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import { byLeft, centreY } from '../scan/state.ts';
import { levelsIn } from './window.ts';

const DIGITS = 4;
const MERGED = 1.7;

const isThin = (piece: PixelBox): boolean => boxSize(piece).w < 0.55 * boxSize(piece).h;

/** Cuts the quantity out of the brackets at the end of a bar, digit by digit; null when it can't be told apart. */
export function barDigits(image: PixelImage, box: PixelBox): CellPatch[] | null {
  const { w, h } = boxSize(box);
  if (w < 4 || h < 4) return null;
  const mask = minorityInk(levelsIn(image, box), w);
  const print = inkComponents(mask.ink, w, h).filter(
    (piece) => piece.pts.length >= 3 && boxSize(piece).h >= 3,
  );
  const isUpright = (piece: PixelBox) => boxSize(piece).h >= h - 3 && boxSize(piece).w <= 5;
  const isFrame = (piece: PixelBox) => isUpright(piece) && (piece.x0 === 0 || piece.x1 === w - 1);
  const word = print.filter((piece) => !isFrame(piece)).sort(byLeft);

  // A bracket is a thin piece at an end, but a thin digit behind a bracket is a 1.
  const digits = word.filter((piece) => !isUpright(piece));
  if (digits.length > 1 && digits[0] === word[0] && isThin(digits[0])) digits.shift();
  if (digits.length > 1 && digits.at(-1) === word.at(-1) && isThin(digits[digits.length - 1])) digits.pop();
  const height = upperMedian(digits.map((digit) => boxSize(digit).h));
  const centre = upperMedian(digits.map(centreY));
  const inLine = digits.filter(
    (digit) => boxSize(digit).h <= height + 3 && Math.abs(centreY(digit) - centre) <= 2.2,
  );

  const usual = upperMedian(inLine.map((digit) => boxSize(digit).w));
  const width = inLine.length === 1 ? Math.min(usual, Math.max(3, Math.round(0.8 * height))) : usual;
  const pieces = inLine.flatMap((digit): PixelBox[] =>
    boxSize(digit).w > Math.max(4, MERGED * width) ? cutDigits(mask, digit, Math.max(2, width), 2) : [digit],
  );
  if (!pieces.length || pieces.length > DIGITS) return null;
  return pieces.map((piece) => glyphCell(mask, piece));
}
