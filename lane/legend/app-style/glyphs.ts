import { type InkMask, inkBox, inkComponents } from '../../glyph/ink.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import { upperMedian } from '../../math/numeric.ts';
import { byLeft } from '../scan/state.ts';
import type { AppPage } from './page.ts';
import { clearPrint, within } from './window.ts';

/** A piece of print, and the mask that it was cut from. */
export interface Glyph extends PixelBox {
  mask: InkMask;
}

/** Words are further apart. */
const WITHIN_WORD = 7;
const MOST_GLYPHS = 8;

const heightOf = (box: PixelBox): number => boxSize(box).h;
const rimOf = (block: PixelBox): number => {
  const { w, h } = boxSize(block);
  return Math.max(2, Math.round(0.06 * Math.min(w, h)));
};

/** The words on a block. */
export function wordsOn(page: AppPage, block: PixelBox): Glyph[][] {
  // A block's soft edge is no print.
  const rim = rimOf(block);
  const inner = { x0: block.x0 + rim, x1: block.x1 - rim, y0: block.y0 + rim, y1: block.y1 - rim };
  return wordsIn(page, inner, Math.max(32, Math.round(0.55 * heightOf(block))));
}

/** The words between a block and the next one below it. */
export function wordsUnder(page: AppPage, block: PixelBox, blocks: readonly PixelBox[]): Glyph[][] {
  const rim = rimOf(block);
  const below = blocks.filter(({ x0, x1, y0 }) => y0 > block.y1 && x0 <= block.x1 && x1 >= block.x0);
  const end = Math.min(block.y1 + Math.round(1.8 * heightOf(block)), ...below.map(({ y0 }) => y0 - rim));
  const zone = within(page, { x0: block.x0 - 3, x1: block.x1 + 3, y0: block.y1 + rim, y1: end });
  return wordsIn(page, zone, heightOf(zone));
}

/** Words from left to right, each as its glyphs; pieces of print higher than `highest` are none. */
function wordsIn(page: AppPage, zone: PixelBox, highest: number): Glyph[][] {
  const { w, h } = boxSize(zone);
  if (w < 4 || h < 4) return [];
  const mask = clearPrint(page, zone);
  clearEdge(mask);
  const spans = spansOf(mask, highest);
  const usual = upperMedian(spans.map((span) => boxSize(span).w));
  const pieces = spans.flatMap((span) => splitMerged(span, usual)).sort(byLeft);
  const height = upperMedian(pieces.map(heightOf));
  const isGlyph = (piece: Glyph) => heightOf(piece) >= 0.85 * height;
  const isBracket = (piece: Glyph) =>
    heightOf(piece) > 1.12 * height && boxSize(piece).w < 0.45 * heightOf(piece);
  return inWords(pieces, isBracket)
    .map((word) => word.filter(isGlyph))
    .filter(({ length }) => length > 0 && length <= MOST_GLYPHS);
}

/** Frames and the paper behind round corners reach the edge, print doesn't. */
function clearEdge({ ink, w, h }: InkMask): void {
  for (const { pts, x0, x1, y0, y1 } of inkComponents(ink, w, h)) {
    if (x0 === 0 || y0 === 0 || x1 === w - 1 || y1 === h - 1) for (const pixel of pts) ink[pixel] = 0;
  }
}

/** Brackets belong to no word, and part the words beside them. */
function inWords(pieces: readonly Glyph[], isBracket: (piece: Glyph) => boolean): Glyph[][] {
  const words: Glyph[][] = [[]];
  for (const [i, piece] of pieces.entries()) {
    const isApart = i > 0 && piece.x0 - pieces[i - 1].x1 > WITHIN_WORD;
    if (isApart || isBracket(piece)) words.push([]);
    if (!isBracket(piece)) words[words.length - 1].push(piece);
  }
  return words;
}

const isLargeEnough = (box: PixelBox): boolean => {
  const { w, h } = boxSize(box);
  return w >= 2 && h >= 4 && w * h >= 12;
};

const columnInk = ({ ink, w }: InkMask, x: number, y0: number, y1: number): number => {
  let count = 0;
  for (let y = y0; y <= y1; y++) count += ink[y * w + x];
  return count;
};

/** Stretches of columns with print. */
function spansOf(mask: InkMask, highest: number): Glyph[] {
  const spans: Glyph[] = [];
  let from = -1;
  for (let x = 0; x <= mask.w; x++) {
    if (x < mask.w && columnInk(mask, x, 0, mask.h - 1)) {
      if (from < 0) from = x;
    } else if (from >= 0) {
      const box = inkBox(mask, from, x - 1);
      if (box && isLargeEnough(box) && boxSize(box).h <= highest) spans.push({ ...box, mask });
      from = -1;
    }
  }
  return spans;
}

/** Parts glyphs that touch where hardly any ink joins them; `usual` is the width of most. */
function splitMerged(glyph: Glyph, usual: number): Glyph[] {
  const { mask, x0, x1, y0, y1 } = glyph;
  const { w, h } = boxSize(glyph);
  if (usual <= 0 || w <= 1.7 * usual) return [glyph];
  const parts = Math.min(4, Math.max(2, Math.round(w / usual)));
  const part = Math.round(w / parts);
  const reach = Math.max(2, Math.floor(part / 2));
  let cut = -1;
  let least = Number.POSITIVE_INFINITY;
  for (let end = 1; end < parts && least > 1; end++) {
    for (let x = x0 + end * part - reach; x <= x0 + end * part + reach; x++) {
      const ink = x > x0 + 2 && x < x1 - 2 ? columnInk(mask, x, y0, y1) : Number.POSITIVE_INFINITY;
      if (ink < least) [cut, least] = [x, ink];
    }
  }
  if (least > Math.max(1, Math.round(0.2 * h))) return [glyph];
  const halves = [inkBox(mask, x0, cut - 1), inkBox(mask, cut + 1, x1)].flatMap((box) =>
    box && isLargeEnough(box) ? splitMerged({ ...box, mask }, usual) : [],
  );
  return halves.length ? halves : [glyph];
}
