/*
 * Finds the number of beads printed for one block of the key. Each place where it may stand has a
 * function that cuts the print out and turns its pieces into single black glyphs, or answers null.
 * A model then reads the glyphs as digits, and the first place that gives a number above zero
 * wins, so the order of places decides when several hold print. The windows beside and below a
 * block end at its neighbours, which is why the search carries all blocks.
 */
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import {
  type InkComponent,
  type InkMask,
  inkBoxes,
  inkByLevel,
  inkComponents,
  purgeWatermark,
} from '../../glyph/ink.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { CellPatch } from '../../image/types.ts';
import { gaps, upperMedian } from '../../math/numeric.ts';
import { mayHoldQuantities } from '../quantity-window.ts';
import { byLeft } from '../scan/state.ts';
import { barDigits } from './bar-digits.ts';
import { rowsOf } from './blocks.ts';
import { blackGlyph, type Mark, readMarks } from './marks.ts';
import type { AppBlock, AppPage } from './page.ts';
import { isCodeLetter, isCross, isStroke } from './shapes.ts';
import { clearPrint, levelsIn, within } from './window.ts';

/** Where a quantity was found: behind the code of a bar, below the block, right of it, or in its lower part. */
export type QuantityPlace = 'chip' | 'B' | 'R' | 'F';

/** Where quantities are looked for. */
export interface QuantitySearch {
  ctx: EngineContext;
  page: AppPage;
  /**
   * Must hold the searched block itself, as the same object, or nothing is found at its right.
   */
  blocks: readonly AppBlock[];
}

/** The glyphs of a number, and what else they may be. */
interface PrintedNumber {
  cells: CellPatch[];
  /** The first glyph may be an "x". */
  mayBeginWithX?: true;
}

interface Print {
  /**
   * The pieces' edges count from this mask's corner, not the page's.
   */
  mask: InkMask;
  pieces: InkComponent[];
}

const DIGITS = 4;

/** Looks for a block's quantity in one place after the other; `model` reads digits. */
export async function findQuantity(
  search: QuantitySearch,
  model: ModelSession,
  block: AppBlock,
): Promise<{ quantity: number; place: QuantityPlace } | null> {
  const isNewOrder = search.ctx.setting('QTY_READFIX');
  const places: QuantityPlace[] = [
    'chip',
    ...(isNewOrder ? (['B', 'R'] as const) : (['R', 'B'] as const)),
    'F',
  ];
  // One after the other, so the model doesn't run for places after the one that answers.
  for (const place of places) {
    const print = PRINT_AT[place](search, block);
    const quantity = print && (await readNumber(model, print));
    if (quantity) return { quantity, place };
  }
  return null;
}

/** Cuts out what stands where a quantity may stand. */
export const PRINT_AT: Record<
  QuantityPlace,
  (search: QuantitySearch, block: AppBlock) => PrintedNumber | null
> = {
  chip({ page }, { parts }) {
    const cells = parts && barDigits(page, parts.quantity);
    return cells ? { cells } : null;
  },
  // Print below a bare block isn't taken for its quantity.
  B: (search, block) => (hasPrint(search.page, block) ? printBelow(search, block) : null),
  R: (search, block) => (block.parts ? null : printAtRight(search, block)),
  F: printInLowerPart,
};

/** Whether something is printed on a block. */
export function hasPrint(page: AppPage, { x0, x1, y0, y1 }: PixelBox): boolean {
  // Leaves out the block's soft edge.
  const inner = { x0: x0 + 2, x1: x1 - 2, y0: y0 + 2, y1: y1 - 2 };
  const { w, h } = boxSize(inner);
  if (w < 6 || h < 6) return false;
  const levels = levelsIn(page, inner);
  // The median level is the block's own colour as long as print covers less than half of it. The
  // difference counts both ways, so light print on dark blocks is found too.
  const ground = upperMedian(levels);
  const ink = inkByLevel(levels, (level) => Number(Math.abs(level - ground) > 60));
  return inkBoxes(ink, w, h).some((piece) => {
    const size = boxSize(piece);
    // A piece as high as the whole inner part is no print.
    return size.h >= 5 && size.w >= 2 && size.h < h && piece.count >= 8;
  });
}

async function readNumber(model: ModelSession, print: PrintedNumber): Promise<number | null> {
  const { cells, mayBeginWithX } = print;
  // One glyph more than a number may have, as an "x" may lead it.
  if (!cells.length || cells.length > DIGITS + 1) return null;
  const marks = await readMarks(model, cells);
  const isDigit = ({ digitSure, letterSure }: Mark) => digitSure >= letterSure && digitSure >= 0.5;
  // The first glyph is dropped only if it doesn't read as a digit and others follow; a lone
  // doubtful glyph fails the test below instead.
  const digits = mayBeginWithX && marks.length > 1 && !isDigit(marks[0]) ? marks.slice(1) : marks;
  if (digits.length > DIGITS || !digits.every(isDigit)) return null;
  // 1, 2 and 0 give 120. Nothing but zeros gives null, so the search goes on elsewhere.
  return Number(digits.map(({ digit }) => digit).join('')) || null;
}

const cellsOf = ({ mask, pieces }: Print): CellPatch[] =>
  pieces.map((piece) => blackGlyph(mask, piece, 20, 6));

function printIn({ ctx, page }: QuantitySearch, box: PixelBox): InkMask | null {
  const { w, h } = boxSize(box);
  // Windows turned inside out by a close neighbour end here too.
  if (w <= 1 || h <= 1 || !mayHoldQuantities(ctx, box.y0, box.y1)) return null;
  const mask = clearPrint(page, box);
  purgeWatermark(mask.ink, mask.w, mask.h);
  return mask;
}

/** The glyphs of the first word in a window. */
function firstWord({ ctx: { setting } }: QuantitySearch, mask: InkMask): Print {
  const pieces = inkComponents(mask.ink, mask.w, mask.h)
    .filter((piece) => {
      const { w, h } = boxSize(piece);
      const isGlyph =
        piece.pts.length >= 4 && h >= 3 && h <= 40 && w <= 28 && piece.pts.length >= 0.1 * w * h;
      // Pieces up to 4 pixels wide, such as a thin 1, are kept only with the setting on and in the
      // shape of a stroke.
      return isGlyph && (w > 4 || (setting('QTY_READFIX') && isStroke(piece, mask.w, setting('QTY_LINFIX'))));
    })
    .sort(byLeft);
  const apart = pieces.slice(1).map((piece, i) => piece.x0 - pieces[i].x1);
  // Gaps of 2, 2 and 9 have a median of 2 and so a limit of 6: the word ends before the fourth
  // piece. A single piece has no gaps and is kept.
  const end = apart.findIndex((gap) => gap > Math.max(5, 2 * upperMedian(apart) + 2));
  return { mask, pieces: end < 0 ? pieces : pieces.slice(0, end + 1) };
}

/** Between a block and the next one in its row. */
function printAtRight(search: QuantitySearch, block: AppBlock): PrintedNumber | null {
  const { page, blocks } = search;
  const row = rowsOf(blocks)
    .find(({ items }) => items.includes(block))
    ?.items.sort(byLeft);
  // A block alone in its row gives no step to measure the window by.
  if (!row || row.length < 2) return null;
  const next = row[row.indexOf(block) + 1];
  const step = upperMedian(gaps(row.map(({ x0 }) => x0)));
  const x0 = block.x1 + 2;
  // The last block has no neighbour to stop at, so its window is 0.65 of a step wide. The height
  // is that of the whole row, so print may stand a little higher or lower than the block.
  const box = within(page, {
    x0,
    x1: next ? next.x0 - 2 : x0 + Math.round(0.65 * step),
    y0: Math.max(page.top, Math.min(...row.map(({ y0 }) => y0)) - 3),
    y1: Math.max(...row.map(({ y1 }) => y1)) + 3,
  });
  const mask = boxSize(box).w > 8 ? printIn(search, box) : null;
  const word = mask && firstWord(search, mask);
  // A window without print gives no cells, which counts as no number when read.
  return word && word.pieces.length <= DIGITS ? { cells: cellsOf(word) } : null;
}

/** Right under a block, mostly behind an "x". */
function printBelow(search: QuantitySearch, block: AppBlock): PrintedNumber | null {
  const { page, ctx, blocks } = search;
  // The next row's codes are no quantities.
  const below = blocks.filter(({ x0, x1, y0 }) => y0 > block.y1 && x0 <= block.x1 && x1 >= block.x0);
  const end = block.y1 + Math.max(30, Math.round(1.1 * boxSize(block).h));
  const box = within(page, {
    x0: block.x0 - 6,
    x1: block.x1 + 6,
    y0: block.y1 + 2,
    y1: Math.min(end, ...below.map(({ y0 }) => y0 - 2)),
  });
  const mask = printIn(search, box);
  if (!mask) return null;
  const { pieces } = firstWord(search, mask);
  // A lone piece is refused, so a single digit is read here only with something before it, such as
  // the "x".
  if (pieces.length < 2 || pieces.length > DIGITS + 1) return null;
  const [first, ...rest] = pieces;
  // A small "x" is lower than digits: with heights of 8, 12 and 12 the limit is 9.6, so the first
  // piece is left out.
  const isLow = boxSize(first).h < 0.8 * upperMedian(pieces.map((piece) => boxSize(piece).h));
  const isX = ctx.setting('QTY_READFIX') && isCross(first, mask.w);
  // A word that begins with a code's letter is no quantity.
  if (ctx.setting('QTY_READFIX') && !isX && isCodeLetter(first, mask.w)) return null;
  const digits = isLow || isX ? rest : pieces;
  // The model may still drop a first glyph that passed the tests of shape as a digit.
  return digits.length <= DIGITS ? { cells: cellsOf({ mask, pieces: digits }), mayBeginWithX: true } : null;
}

/** On the block itself, below the code. */
function printInLowerPart(search: QuantitySearch, block: AppBlock): PrintedNumber | null {
  const { h } = boxSize(block);
  if (h < 12) return null;
  // On a block 40 high the window starts 22 below its upper edge, which leaves the code out if it
  // stands in the upper half.
  const y0 = Math.min(block.y0 + Math.round(0.55 * h), block.y1 - 3);
  const mask = printIn(search, { ...block, y0 });
  if (!mask) return null;
  const pieces = inkComponents(mask.ink, mask.w, mask.h)
    .filter((piece) => {
      const size = boxSize(piece);
      // The limits grow with the block: at a height of 60, glyphs may be 24 high and 18 wide.
      const isSized = size.h >= 3 && size.h <= Math.max(16, 0.4 * h) && size.w <= Math.max(12, 0.3 * h);
      return isSized && piece.pts.length >= 4 && piece.pts.length >= 0.1 * size.w * size.h;
    })
    .sort(byLeft);
  // Pieces aren't parted into words here, so more than four of them anywhere in the lower part
  // mean no number.
  return pieces.length <= DIGITS ? { cells: cellsOf({ mask, pieces }) } : null;
}
