import type { EngineContext } from '../core/context.ts';
import { clearLonePixels, countInk, type InkMask, inkBox } from '../glyph/ink.ts';
import { commonestColour, pixelsIn } from '../image/box-pixels.ts';
import { boxSize } from '../image/pixel-box.ts';
import type { CellPatch, PixelImage } from '../image/types.ts';
import { type ColourBlock, findInk } from './code-cell.ts';
import { darkInk } from './dark-ink.ts';
import { cellOfInk } from './render-cell.ts';

/** Print on a light margin may be grey. */
const DARK = 600;

/** One glyph of a quantity window: its columns, its inked rows and its size. */
export interface GlyphSpan {
  first: number;
  last: number;
  y0: number;
  y1: number;
  height: number;
  width: number;
}

/** A wide legend block cut in two: the code at its left and the quantity beside it. */
export interface WideBlock {
  cell: CellPatch;
  ink: Uint8Array;
  quantityInk: Uint8Array;
  /** The quantity's first column in the block. */
  quantityStart: number;
  w: number;
  h: number;
  quantityGlyphs: GlyphSpan[];
}

/** Reads a block of the newer legend layout, which carries code and quantity side by side. */
export function readWideBlock(ctx: EngineContext, image: PixelImage, bar: ColourBlock): WideBlock {
  const block = findInk(image, bar, 1);
  const codeWidth = Math.min(block.w, Math.max(14, Math.round(1.6 * block.h)));
  clearLonePixels(block);
  clearOutlines(block, block.w - 1);
  clearOutlines(block, codeWidth - 1);
  const quantity = quantityInk(ctx, image, { ...bar, x0: bar.x0 + codeWidth });
  return {
    cell: cellOfInk(block, inkBox(block, 0, codeWidth - 1)),
    ink: block.ink,
    quantityInk: quantity.ink,
    quantityStart: codeWidth,
    w: block.w,
    h: block.h,
    quantityGlyphs: glyphSpans(quantity).filter(
      ({ width, height }) => width >= 2 && height >= 4 && width * height >= 12,
    ),
  };
}

/** Takes off up to four frames, one inside the other, around the ink in columns 0 to `last`. */
function clearOutlines(mask: InkMask, last: number): void {
  const { ink, w } = mask;
  for (let layer = 0; layer < 4; layer++) {
    const box = inkBox(mask, 0, last);
    if (!box || box.x0 === box.x1 || box.y0 === box.y1) return;
    const outline: number[] = [];
    for (let x = box.x0; x <= box.x1; x++) outline.push(box.y0 * w + x, box.y1 * w + x);
    for (let y = box.y0 + 1; y < box.y1; y++) outline.push(y * w + box.x0, y * w + box.x1);
    const inked = outline.filter((pixel) => ink[pixel]).length;
    if (inked <= 0.6 * outline.length) return;
    for (const pixel of outline) ink[pixel] = 0;
  }
}

/** The digits may stand on the block's colour or on a light margin that belongs to the block. */
function quantityInk(ctx: EngineContext, image: PixelImage, zone: ColourBlock): InkMask {
  const { w, h } = boxSize(zone);
  const background = w > 0 ? commonestColour(image.rgb, pixelsIn(image, zone)) : zone.cc;
  let { ink } = findInk(image, { ...zone, cc: background }, 1);
  if (ctx.setting('NQ_POLAR_OFF') || countInk(ink) > 0.45 * ink.length) {
    ({ ink } = darkInk(image, zone, DARK));
  }
  const mask = { ink, w, h };
  clearLonePixels(mask);
  clearRules(mask);
  return mask;
}

/** Clears rows with a long unbroken line, then columns that are nearly all ink. */
function clearRules({ ink, w, h }: InkMask): void {
  const longest = Math.max(16, h);
  for (let y = 0; y < h; y++) {
    let run = 0;
    for (let x = 0; x < w && run < longest; x++) run = ink[y * w + x] ? run + 1 : 0;
    if (run >= longest) ink.fill(0, y * w, (y + 1) * w);
  }
  const most = Math.max(12, Math.round(0.8 * h));
  for (let x = 0; x < w; x++) {
    let count = 0;
    for (let y = 0; y < h; y++) count += ink[y * w + x];
    if (count >= most) for (let y = 0; y < h; y++) ink[y * w + x] = 0;
  }
}

/** Every run of columns with ink, from left to right. */
export function glyphSpans(mask: InkMask): GlyphSpan[] {
  const { ink, w, h } = mask;
  const spans: GlyphSpan[] = [];
  const hasInk = (x: number) => {
    for (let y = 0; x < w && y < h; y++) if (ink[y * w + x]) return true;
    return false;
  };
  for (let x = 0, start = -1; x <= w; x++) {
    if (hasInk(x)) {
      if (start < 0) start = x;
      continue;
    }
    const box = start < 0 ? null : inkBox(mask, start, x - 1);
    if (box) {
      const { w: gw, h: gh } = boxSize(box);
      spans.push({ first: box.x0, last: box.x1, y0: box.y0, y1: box.y1, height: gh, width: gw });
    }
    start = -1;
  }
  return spans;
}
