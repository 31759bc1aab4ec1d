/*
 * Turns a bar's box into a strip item: an ink mask is cut into pieces, the first word becomes the
 * code, and digits are sought in what stands right of it. Two detours help weak print: light print
 * can be parted a second time with looser rules, and a dark code of a single piece is searched
 * again at brighter thresholds. Work is done in the bar's own coordinates, and boxes are moved to
 * the strip's at the end. A bar with print but no fitting code keeps its print and colour, with
 * parts null.
 */
import type { Rgb } from '../../colour/lab.ts';
import type { EngineContext } from '../../core/context.ts';
import { cutDigits } from '../../glyph/cut-digits.ts';
import { glyphCell } from '../../glyph/glyph-cell.ts';
import { type InkComponent, type InkMask, inkByLevel, inkComponents } from '../../glyph/ink.ts';
import { type LevelSides, minorityInk } from '../../glyph/minority-ink.ts';
import { boxSize, type PixelBox, unite } from '../../image/pixel-box.ts';
import type { CellPatch } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import type { PrintParts, StripItem } from './item.ts';
import {
  fitsCode,
  fromLeft,
  isAtLeast,
  joinWords,
  levelsIn,
  moved,
  stretchesOf,
  withoutBrackets,
} from './pieces.ts';
import type { StripImage } from './strip-image.ts';

const MOST_DIGITS = 4;
/** Rules and edges between bars are no wider. */
const RULE = 5;

/** Cuts out what is printed on a bar; null when that is nothing, or no print. */
export function cutBar(ctx: EngineContext, image: StripImage, box: PixelBox, row: number): StripItem | null {
  const levels = levelsIn(image, box);
  const mask = minorityInk(levels, boxSize(box).w);
  // Ink on less than 2 % or more than 45 % of the bar isn't taken for print.
  const pieces = mask.share < 0.02 || mask.share > 0.45 ? [] : piecesOf(mask);
  if (!pieces.length) return null;
  const words =
    partWords(mask, pieces, 2) ?? (ctx.setting('LEG_BARWT') && mask.isLight ? retry(mask, pieces) : null);
  const parts = words && partsOf(ctx, levels, mask, words);
  return {
    box,
    print: stretchesOf(pieces).map((stretch) => moved(stretch, box.x0, box.y0)),
    parts: parts && { ...parts, glyph: moved(parts.glyph, box.x0, box.y0) },
    colour: groundColour(image, box, mask),
    row,
  };
}

function partsOf(
  ctx: EngineContext,
  levels: Float32Array,
  mask: InkMask & LevelSides,
  words: Words,
): PrintParts {
  const glyph = unite(words.code);
  // A dark code of one piece may be a letter whose digits were too faint for the mask.
  const isLone = words.code.length === 1 && !mask.isLight;
  const faint = isLone && !ctx.setting('NO_FAINT') ? faintPrint(levels, mask, glyph) : null;
  return {
    glyph,
    code: glyphCell(mask, glyph),
    faintCode: faint?.code ?? null,
    faintParts: faint?.parts ?? 0,
    digits: digitsIn(mask, words).map((digit) => glyphCell(mask, digit)),
  };
}

/** The bar's print in pieces, without the edges of its neighbours. */
const piecesOf = ({ ink, w, h }: InkMask): InkComponent[] =>
  inkComponents(ink, w, h)
    .filter(isAtLeast(1, 3, 3))
    .filter((piece) => {
      // Upright strokes are dropped here if they touch the three outermost columns; those further
      // in stay and can serve partWords as rules.
      const isUpright = boxSize(piece).h >= h - 3 && boxSize(piece).w <= RULE;
      return !(isUpright && (piece.x0 <= 2 || piece.x1 >= w - 3));
    });

interface Words {
  code: InkComponent[];
  /** What stands right of the code. */
  rest: InkComponent[];
  /** Strokes as high as the bar: brackets, or rules between bars. */
  rules: InkComponent[];
}

/** Parts a bar's print into its code, the first word, and the rest. */
function partWords({ h }: InkMask, pieces: readonly InkComponent[], gap: number): Words | null {
  const isRule = (piece: InkComponent) => boxSize(piece).h >= h - 2 && boxSize(piece).w <= RULE;
  const words: InkComponent[][] = [];
  let stretch: InkComponent[] = [];
  // A rule ends the word before it, so pieces on its two sides aren't joined, however close they
  // are.
  for (const piece of fromLeft(pieces)) {
    if (!isRule(piece)) stretch.push(piece);
    else {
      words.push(...joinWords(stretch, gap));
      stretch = [];
    }
  }
  words.push(...joinWords(stretch, gap));
  const [first, ...others] = words;
  if (!first) return null;
  // Tight print runs on into the quantity.
  let length = first.length;
  // Pieces are taken off the right end until the rest fits a code. If the first three of four
  // pieces fit, the fourth becomes the start of the rest. A single piece is left for the check
  // below to judge.
  while (length > 1 && !fitsCode(unite(first.slice(0, length)), 0)) length--;
  const code = first.slice(0, length);
  if (!fitsCode(unite(code), 4)) return null;
  return { code, rest: [...first.slice(length), ...others.flat()], rules: pieces.filter(isRule) };
}

/** White print is often framed and speckled, and set wider. */
function retry(mask: InkMask, pieces: readonly InkComponent[]): Words | null {
  // In a bar 80 wide, pieces of 48 columns or more and at most 6 rows go as parts of a frame, and
  // those under 8 pixels go as speckles.
  const print = pieces.filter((piece) => {
    const { w, h } = boxSize(piece);
    return !(w >= 0.6 * mask.w && h <= 6) && piece.pts.length >= 8;
  });
  return partWords(mask, print, 4);
}

/**
 * Of a code in dark print only the letter may have been dark enough. Looks for its digits at the brightest threshold at
 * which the ground stays clean.
 */
function faintPrint(
  levels: Float32Array,
  { threshold, w, h }: InkMask & { threshold: number },
  code: PixelBox,
): { code: CellPatch | null; parts: number } | null {
  // A binary search: from a threshold of 100 it covers 100 to 165 and probes 132 first, then 149
  // if that was clean. Six probes are enough to bring these 66 values down to at most one. It
  // relies on the ground staying clean below a clean threshold.
  let [low, high] = [threshold, Math.min(212, threshold + 65)];
  let best: { mask: InkMask; pieces: InkComponent[] } | null = null;
  for (let probe = 0; probe < 6; probe++) {
    const middle = Math.floor((low + high) / 2);
    const mask = { ink: inkByLevel(levels, (level) => Number(level <= middle)), w, h };
    const pieces = piecesOf(mask);
    const inked = pieces.reduce((sum, { pts }) => sum + pts.length, 0);
    const isClean =
      pieces.length > 0 && pieces.every((piece) => boxSize(piece).w <= 45) && inked < 0.4 * levels.length;
    if (isClean) {
      // After a clean probe the search goes on above it, so the last one kept is the brightest.
      best = { mask, pieces };
      low = middle + 1;
    } else high = middle - 1;
  }
  if (!best) return null;
  // In a bar 80 wide, digits of the code must begin within 20 columns of the letter, while parts
  // also counts pieces of any width up to 36 columns away.
  const isWithin = (piece: PixelBox, reach: number) => piece.x0 > code.x1 + 1 && piece.x0 <= code.x1 + reach;
  const near = best.pieces.filter(
    (piece) => isWithin(piece, Math.max(8, 0.25 * w)) && boxSize(piece).w <= boxSize(code).w + 4,
  );
  const parts = best.pieces.filter(
    (piece) => near.includes(piece) || isWithin(piece, Math.max(16, 0.45 * w)),
  ).length;
  const whole = unite([code, ...near]);
  // The cell is cut from the brighter mask, as the first one lacks the faint digits. Even without
  // a cell, parts tells how much print was seen.
  return { code: near.length && fitsCode(whole, 0) ? glyphCell(best.mask, whole) : null, parts };
}

/** The digits among the print right of a code; none when there are more than quantities have. */
function digitsIn(mask: InkMask, { code, rest, rules }: Words): PixelBox[] {
  const right = unite(code).x1;
  const marks = withoutBrackets(
    fromLeft(rest.filter(isAtLeast(1, 3, 3))),
    rules.filter(({ x0 }) => x0 > right),
  );
  const heightOf = (box: PixelBox) => boxSize(box).h;
  const centreOf = (box: PixelBox) => (box.y0 + box.y1 + 1) / 2;
  // If there are marks of at most 8 rows, they alone set the usual height and centre, so that
  // taller strokes among them don't shift the line.
  const low = marks.filter((mark) => heightOf(mark) <= 8);
  const like = low.length ? low : marks;
  const height = upperMedian(like.map(heightOf));
  const centre = upperMedian(like.map(centreOf));
  const line = marks.filter(
    (mark) =>
      heightOf(mark) <= height + 3 && Math.abs(centreOf(mark) - centre) <= Math.max(2.2, 0.2 * height),
  );
  const width = upperMedian(line.map((mark) => boxSize(mark).w));
  // Much wider marks are digits that touch: with a usual width of 6, one of 11 columns is over
  // 10.2 and gets cut. The floor of 4 keeps a line of thin ones from having its normal digits
  // split.
  const digits = line.flatMap((mark) =>
    boxSize(mark).w > Math.max(4, 1.7 * width) ? cutDigits(mask, mark, Math.max(2, width), 2) : [mark],
  );
  return digits.length > MOST_DIGITS ? [] : digits;
}

/**
 * Averages the pixels that aren't ink. The limit on the ink share in cutBar leaves enough of them,
 * so count isn't zero.
 */
function groundColour({ rgb, w }: StripImage, box: PixelBox, { ink, w: width }: InkMask): Rgb {
  const sums = [0, 0, 0];
  let count = 0;
  for (let i = 0; i < ink.length; i++) {
    if (ink[i]) continue;
    // The mask counts within the bar: at a width of 80, index 165 is row 2, column 5 from the
    // box's corner.
    const at = 3 * ((box.y0 + Math.floor(i / width)) * w + box.x0 + (i % width));
    for (let channel = 0; channel < 3; channel++) sums[channel] += rgb[at + channel];
    count++;
  }
  return [Math.round(sums[0] / count), Math.round(sums[1] / count), Math.round(sums[2] / count)];
}
