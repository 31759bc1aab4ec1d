/*
 * Isolates the digits of the quantity that belongs to a legend block and returns one patch for
 * each. The ink comes from the wide block's own analysis or from the dark pixels in the region
 * below the block. Spans that are too wide are cut, marks of the wrong height are dropped, and the
 * cluster nearest the block's centre is kept. Glyph positions count from the window's corner, not
 * the picture's, so the block's centre has to be shifted before it is compared with them.
 */
import type { EngineContext } from '../../core/context.ts';
import { type InkMask, inkBox } from '../../glyph/ink.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import { darkInk } from '../dark-ink.ts';
import { digitCell } from '../render-cell.ts';
import { type GlyphSpan, glyphSpans, type WideBlock } from '../wide-block.ts';
import { DARK, legendXRegion } from './quantity-place.ts';
import { type Candidate, centreX } from './state.ts';

/** Longer numbers are two that stand close. */
const MOST_DIGITS = 4;

/** The digits of a block's quantity as the models know them, left to right; none where they can't be told apart. */
export function quantityCells(
  ctx: EngineContext,
  image: PixelImage,
  block: Candidate,
  wide: WideBlock | null,
): CellPatch[] {
  // In a wide block the quantity stands inside the box, from `quantityStart` to the right edge;
  // `quantityInk` is read with this window's width, so the two must agree.
  const window = wide
    ? { x0: block.x0 + wide.quantityStart, x1: block.x0 + wide.w - 1, y0: block.y0, y1: block.y1 }
    : legendXRegion(image, block);
  const size = { w: window.x1 - window.x0 + 1, h: window.y1 - window.y0 + 1 };
  if (size.h < 6 || size.w < 1) return [];
  const mask = wide ? { ink: wide.quantityInk, ...size } : darkInk(image, window, DARK);
  const spans = wide ? wide.quantityGlyphs : glyphSpans(mask).filter((span) => isGlyph(ctx, mask, span));
  // Taken before the cutting, so that single digits set the measure: widths 8, 8 and 17 give 8,
  // and the 17 exceeds 1.7 times that and is cut.
  const usual = upperMedian(spans.map(({ width }) => width));
  const digits = keepDigits(
    ctx,
    spans.flatMap((span) => splitMerged(ctx, mask, span, usual)),
  );
  const number = nearestCluster(digits, centreX(block) - window.x0);
  if (number.length > MOST_DIGITS) return [];
  return number.map(({ first, last, y0, y1 }) => digitCell(mask, { x0: first, x1: last, y0, y1 }));
}

/**
 * The area test rules out specks that pass both sides: 2 by 6 and 3 by 4 are enough, 2 by 5 is
 * not.
 */
function isGlyph(ctx: EngineContext, mask: InkMask, span: GlyphSpan): boolean {
  const { width, height } = span;
  return (
    (width >= 2 && height >= 4 && width * height >= 12) ||
    (ctx.setting('QTY_READFIX') && isThinOne(mask, span))
  );
}

/** A small upright "1" may be a single column. */
function isThinOne({ ink, w }: InkMask, { first, last, width, height, y0, y1 }: GlyphSpan): boolean {
  // Four fifths of the rows must have ink in an edge column, so a span 10 high needs 8; a broken
  // column of dots fails.
  if (width > 2 || height < 6) return false;
  let rows = 0;
  for (let y = y0; y <= y1; y++) if (ink[y * w + first] || ink[y * w + last]) rows++;
  return rows >= 0.8 * height;
}

/** Cuts touching digits at their thinnest column, again and again. */
function splitMerged(ctx: EngineContext, mask: InkMask, span: GlyphSpan, usual: number): GlyphSpan[] {
  // The recursion ends because each part is narrower than its span: the cut column goes to neither
  // side. If no part passes as a glyph, the span stays whole.
  if (usual <= 0 || span.width <= 1.7 * usual) return [span];
  const cut = thinnestColumn(mask, span, usual);
  if (cut === null) return [span];
  const parts = [spanOf(mask, span, span.first, cut - 1), spanOf(mask, span, cut + 1, span.last)];
  const glyphs = parts.filter((part): part is GlyphSpan => part !== null && isGlyph(ctx, mask, part));
  return glyphs.length ? glyphs.flatMap((part) => splitMerged(ctx, mask, part, usual)) : [span];
}

function thinnestColumn(
  { ink, w }: InkMask,
  { first, last, width, height, y0, y1 }: GlyphSpan,
  usual: number,
): number | null {
  // A span 26 wide with a usual width of 8 counts as three digits: the step is 9, the reach 4, and
  // the first search covers columns 5 to 13 from its left edge.
  const count = Math.max(2, Math.min(4, Math.round(width / usual)));
  const step = Math.round(width / count);
  const reach = Math.max(2, Math.floor(step / 2));
  let best: { x: number; ink: number } | null = null;
  // One cut is enough here, since splitMerged calls again for the parts; a column with at most one
  // inked pixel ends the search for further boundaries.
  for (let i = 1; i < count && !(best && best.ink <= 1); i++) {
    for (let x = first + i * step - reach; x <= first + i * step + reach; x++) {
      // Leaves at least three columns on either side of the cut.
      if (x <= first + 2 || x >= last - 2) continue;
      let inked = 0;
      for (let y = y0; y <= y1; y++) inked += ink[y * w + x];
      if (!best || inked < best.ink) best = { x, ink: inked };
    }
  }
  // A column with more ink than a fifth of the height probably runs through a stroke; at height 15
  // the limit is 3 pixels.
  return best && best.ink <= Math.max(1, Math.round(0.2 * height)) ? best.x : null;
}

/** The ink between two columns, within the rows of the glyph that it is a part of. */
function spanOf({ ink, w }: InkMask, whole: GlyphSpan, from: number, to: number): GlyphSpan | null {
  // The view starts at the glyph's first row, so the rows that inkBox finds have to be shifted
  // back by `whole.y0`.
  const rows = ink.subarray(whole.y0 * w, (whole.y1 + 1) * w);
  const box = inkBox({ ink: rows, w, h: whole.height }, from, to);
  if (!box) return null;
  const [y0, y1] = [box.y0 + whole.y0, box.y1 + whole.y0];
  return { first: from, last: to, y0, y1, width: to - from + 1, height: y1 - y0 + 1 };
}

/** Leaves out what is lower than the digits, such as the "x" before them, and brackets, which are higher. */
function keepDigits(ctx: EngineContext, spans: readonly GlyphSpan[]): GlyphSpan[] {
  const widest = Math.max(...spans.map(({ width }) => width));
  // Measured on the wide spans alone, so that a tall, narrow bracket doesn't set the height that
  // it is judged by.
  const tallest = Math.max(
    ...spans.filter(({ width }) => width >= 0.75 * widest).map(({ height }) => height),
  );
  const keepsBrackets = ctx.setting('NQ_PAREN_OFF');
  // With a widest of 10 and a tallest of 14, a bracket 4 wide and 17 high goes, while a "1" 4 wide
  // and 14 high stays.
  return spans.filter(
    ({ width, height }) =>
      height >= 0.85 * tallest && (keepsBrackets || width >= 0.7 * widest || height <= tallest),
  );
}

/** Of several numbers in a window the one under its block's centre. */
function nearestCluster(digits: readonly GlyphSpan[], centre: number): GlyphSpan[] {
  // The largest gap within a number: digits 14 high allow 10 columns. The spans must come from
  // left to right.
  const apart = Math.max(7, Math.round(0.7 * upperMedian(digits.map(({ height }) => height))));
  const clusters: GlyphSpan[][] = [];
  for (const digit of digits) {
    const last = clusters.at(-1);
    if (last && digit.first - last[last.length - 1].last <= apart) last.push(digit);
    else clusters.push([digit]);
  }
  const off = (cluster: GlyphSpan[]) =>
    Math.abs((cluster[0].first + cluster[cluster.length - 1].last) / 2 - centre);
  // On a tie the left cluster stays; without digits the result is empty.
  return clusters.reduce<GlyphSpan[]>(
    (best, cluster) => (best.length && off(best) <= off(cluster) ? best : cluster),
    [],
  );
}
