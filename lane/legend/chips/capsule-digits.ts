import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { cutDigits } from '../../glyph/cut-digits.ts';
import { glyphCell } from '../../glyph/glyph-cell.ts';
import { type InkComponent, type InkMask, inkByLevel, inkComponents } from '../../glyph/ink.ts';
import { minorityInk, partLevels } from '../../glyph/minority-ink.ts';
import { luma601, lumaIn } from '../../image/luma.ts';
import { areStacked, boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';

export interface CutDigit {
  cell: CellPatch;
  /** Parted from its neighbour by force. */
  isCut: boolean;
}

const RIM = 3;
/** Print on chips is up to so many pixels high; on larger chips other readers do better. */
const TALL = 8;
const MOST_DIGITS = 4;
const MERGED = 1.45;

const heightOf = (box: PixelBox) => boxSize(box).h;
const widthOf = (box: PixelBox) => boxSize(box).w;
const centreOf = ({ y0, y1 }: PixelBox) => (y0 + y1 + 1) / 2;

/** Cuts the quantity out of a chip's print, digit by digit; null when it can't be told apart. */
export function cutCapsuleDigits(
  ctx: EngineContext,
  image: PixelImage,
  chip: PixelBox,
  body: Rgb,
): CutDigit[] | null {
  const { w, h } = boxSize(chip);
  const levels = lumaIn(image, chip);
  const print = findPrint(ctx, levels, w, h);
  const word = lastWord(print.parts, h);
  // With less than a letter and a digit before it, the word is the code itself.
  if (print.parts.length - word.length < 2) return null;
  const trimmed = withoutBrackets(word);
  const digits = inDigitBand(ctx, trimmed, h);
  if (!digits.length) return null;

  const digitWidth = usualWidth(ctx, digits);
  const pieces = digits.flatMap((box) =>
    widthOf(box) > Math.max(4, MERGED * digitWidth)
      ? cutDigits(print.mask, box, digitWidth, 3).map((piece) => ({ piece, isCut: true }))
      : [{ piece: box, isCut: false }],
  );
  const span = trimmed[trimmed.length - 1].x1 + 1 - trimmed[0].x0;
  const expected = ctx.setting('CHIP_QTY_WIDEN')
    ? Math.floor(span / Math.max(2, 1.2 * digitWidth))
    : Math.round(span / Math.max(2, digitWidth));
  if (pieces.length > MOST_DIGITS || pieces.length < expected) return null;

  const ground = luma601(...body);
  const strays = levels.map((level) => Math.abs(level - ground));
  const most = strays.reduce((high, stray) => Math.max(high, stray), 1);
  const strength = strays.map((stray) => stray / most);
  return pieces.map(({ piece, isCut }) => ({
    cell: glyphCell({ ink: strength, w }, piece),
    isCut,
  }));
}

/** The pieces of a chip's print, left to right. */
function findPrint(
  { setting }: EngineContext,
  levels: Float32Array,
  w: number,
  h: number,
): { mask: InkMask; parts: PixelBox[] } {
  const isMended = setting('CHIP_QTY_SEGFIX');
  const partsOf = (mask: InkMask) => {
    if (isMended) clearRim(mask, RIM);
    return inkComponents(mask.ink, w, h).filter(
      (part) => part.pts.length >= 3 && heightOf(part) >= 3 && !isOutline(part, w, h),
    );
  };
  let mask: InkMask = minorityInk(levels, w);
  let parts = partsOf(mask);
  if (!parts.length && isMended) {
    // Print that hardly differs from its chip is lost beside a white corner.
    const { threshold, isLight } = partLevels(middleOf(levels, w, h));
    mask = { w, h, ink: inkByLevel(levels, (level) => Number(level > threshold === isLight)) };
    parts = partsOf(mask);
  }
  return { mask, parts: (isMended ? joinStacked(parts) : parts).sort((a, b) => a.x0 - b.x0) };
}

/** A chip's rim and the paper behind its round corners aren't print. */
export function clearRim({ ink, w, h }: InkMask, rim: number): void {
  for (let i = 0; i < ink.length; i++) {
    const x = i % w;
    const y = (i - x) / w;
    if (x < rim || y < rim || x >= w - rim || y >= h - rim) ink[i] = 0;
  }
}

const isOutline = (part: PixelBox, w: number, h: number): boolean =>
  heightOf(part) >= h - 3 && widthOf(part) <= 5 && (part.x0 <= 2 || part.x1 >= w - 3);

function middleOf(levels: Float32Array, w: number, h: number): Float32Array {
  const [left, right] = [Math.round(0.12 * w), Math.round(0.88 * w)];
  const [top, bottom] = [Math.round(0.2 * h), Math.round(0.8 * h)];
  return levels.filter((_, i) => {
    const x = i % w;
    const y = (i - x) / w;
    return x >= left && x <= right && y >= top && y <= bottom;
  });
}

/** A digit that broke apart lies in pieces above each other. */
function joinStacked(parts: readonly InkComponent[]): PixelBox[] {
  const joined: PixelBox[] = [];
  for (const { pts: _, ...part } of parts) {
    let whole: PixelBox = part;
    let at = joined.findIndex((other) => areStacked(other, whole));
    while (at >= 0) {
      const [other] = joined.splice(at, 1);
      whole = {
        x0: Math.min(whole.x0, other.x0),
        x1: Math.max(whole.x1, other.x1),
        y0: Math.min(whole.y0, other.y0),
        y1: Math.max(whole.y1, other.y1),
      };
      at = joined.findIndex((next) => areStacked(next, whole));
    }
    joined.push(whole);
  }
  return joined;
}

/** The quantity is what stands last. A rule as high as the chip parts words, too. */
function lastWord(parts: readonly PixelBox[], h: number): PixelBox[] {
  let word: PixelBox[] = [];
  let isOpen = false;
  for (const part of parts) {
    if (heightOf(part) >= h - 2 && widthOf(part) <= 5) {
      isOpen = false;
      continue;
    }
    if (isOpen && part.x0 - word[word.length - 1].x1 <= 2) word.push(part);
    else word = [part];
    isOpen = true;
  }
  return word;
}

const isThin = (box: PixelBox) => widthOf(box) < 0.55 * heightOf(box);

/** Of a word's ends, thin ones are its brackets. */
export function withoutBrackets<Box extends PixelBox>(word: readonly Box[]): Box[] {
  const rest = word.length > 1 && isThin(word[0]) ? word.slice(1) : [...word];
  if (rest.length > 1 && isThin(rest[rest.length - 1])) rest.pop();
  return rest;
}

function inDigitBand({ setting }: EngineContext, boxes: readonly PixelBox[], h: number): PixelBox[] {
  if (boxes.length === 1 && setting('CHIP_QTY_WIDEN')) return [...boxes];
  const low = boxes.filter((box) => heightOf(box) <= TALL);
  const height = low.length ? upperMedian(low.map(heightOf)) : 5;
  const centre = low.length ? upperMedian(low.map(centreOf)) : h / 2;
  return boxes.filter((box) => heightOf(box) <= height + 3 && Math.abs(centreOf(box) - centre) <= 2.2);
}

function usualWidth({ setting }: EngineContext, digits: readonly PixelBox[]): number {
  const width = upperMedian(digits.map(widthOf));
  const height = upperMedian(digits.map(heightOf));
  const own = digits.length === 1 ? Math.min(width, Math.max(3, Math.round(0.8 * height))) : width;
  return Math.min(own, Math.max(2, height * setting('CHIP_QTY_ASPECT')));
}
