/*
 * Reads bracketed quantities off legend blocks and stores the sure ones on their items. Each block
 * becomes a luma capsule, then ink, then glyphs; the last pair of brackets picks the glyphs, which
 * are aligned and cut into single digits. The digits of all blocks go through the model in one
 * batch, so the results have to be walked in the order in which the cells were collected. Boxes
 * are in capsule coordinates from the luma step on, not in those of the image.
 */
import { topProbability } from '../../cells/logits.ts';
import { bestClass, NUMBER_CLASSES } from '../../cells/model.ts';
import { CELL } from '../../cells/patch.ts';
import type { EngineContext } from '../../core/context.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { glyphCell } from '../../glyph/glyph-cell.ts';
import { type InkComponent, inkComponents, otsuLevel } from '../../glyph/ink.ts';
import { luma601 } from '../../image/luma.ts';
import { areStacked, boxSize, type PixelBox } from '../../image/pixel-box.ts';
import { toPlanes } from '../../image/planes.ts';
import type { CellPatch, PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import type { LegendItem } from './items.ts';

/** Every digit must be this sure. */
const SURE = 0.9;
const MOST_DIGITS = 4;
/**
 * Pixels this close to the capsule's edge are never ink, so an outline can't join the glyphs.
 */
const FRAME = 3;

/** Reads quantities like the one in "E1 (253)" on wide blocks, apart from all other readings. */
export async function readBracketed(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
  items: readonly LegendItem[],
): Promise<void> {
  // Each item stays beside its own cells, because the flat batch doesn't tell where one quantity
  // ends.
  const found = items.flatMap((item) => {
    const digits = bracketedDigits(ctx, image, item.block);
    return digits ? [{ item, ...digits }] : [];
  });
  const cells = found.flatMap((quantity) => quantity.cells);
  if (!cells.length) return;
  const { num } = await model.run({ img: toPlanes(cells, CELL) });
  // The offset runs on across items, one step of NUMBER_CLASSES a digit. Skipping a digit would
  // shift all later quantities.
  let at = 0;
  for (const { item, cells: digits, rescued } of found) {
    let text = '';
    let sure = 1;
    for (const _ of digits) {
      // The remainder keeps the text at one digit a cell, even for a class of 10 or more.
      text += bestClass(num.data, at, NUMBER_CLASSES) % 10;
      sure = Math.min(sure, topProbability(num.data, at, NUMBER_CLASSES));
      at += NUMBER_CLASSES;
    }
    // The least sure digit decides: 0.99, 0.95 and 0.85 give 0.85, and the item is left as it was.
    if (sure >= SURE) item.bracketed = { quantity: Number(text), sure, rescued };
  }
}

interface Capsule {
  luma: Float32Array;
  w: number;
  h: number;
}

function bracketedDigits(
  ctx: EngineContext,
  image: PixelImage,
  block: PixelBox,
): { cells: CellPatch[]; rescued: boolean } | null {
  const capsule = lumaOf(image, block);
  const { w, h } = capsule;
  // A block 24 high must be at least 43.2 wide. This also turns away the empty capsule of a block
  // outside the image.
  if (w < 12 || h < 8 || w < 1.8 * h) return null;
  const whole = { x0: 0, x1: w - 1, y0: 0, y1: h - 1 };
  // Little contrast is measured where the print is.
  const middle = {
    x0: Math.round(0.12 * w),
    x1: Math.min(w - 1, Math.round(0.88 * w)),
    y0: Math.round(0.2 * h),
    y1: Math.min(h - 1, Math.round(0.8 * h)),
  };
  let ink = inkOf(capsule, whole);
  let glyphs = glyphsOf(ink, capsule);
  // The middle only sets a new threshold; ink is still marked over the whole capsule. Ink and
  // glyphs are replaced together since the cuts count ink inside the glyphs' boxes.
  if (!glyphs.length) {
    ink = inkOf(capsule, middle);
    glyphs = glyphsOf(ink, capsule);
  }
  const between = betweenBrackets(ctx, glyphs);
  const digits = between && cutDigits(keepAligned(between.glyphs), ink, w);
  if (!digits) return null;
  const soft = softInk(capsule, ink);
  const cells = digits.map((digit) => glyphCell({ ink: soft, w }, digit));
  return { cells, rescued: between.rescued };
}

/**
 * Clips the block to the image; a block wholly outside gets a width or height of 0 rather than a
 * negative array length.
 */
function lumaOf({ rgb, w: imageW, h: imageH }: PixelImage, block: PixelBox): Capsule {
  const x0 = Math.max(0, block.x0);
  const y0 = Math.max(0, block.y0);
  const w = Math.max(0, Math.min(imageW - 1, block.x1) - x0 + 1);
  const h = Math.max(0, Math.min(imageH - 1, block.y1) - y0 + 1);
  const luma = new Float32Array(w * h);
  for (let i = 0; i < luma.length; i++) {
    const at = ((y0 + Math.floor(i / w)) * imageW + x0 + (i % w)) * 3;
    luma[i] = luma601(rgb[at], rgb[at + 1], rgb[at + 2]);
  }
  return { luma, w, h };
}

/** The rarer of dark and bright is ink, as a part of the capsule shows them. */
function inkOf({ luma, w, h }: Capsule, part: PixelBox): Uint8Array {
  const levels = new Uint32Array(256);
  for (let y = part.y0; y <= part.y1; y++) {
    for (let x = part.x0; x <= part.x1; x++) levels[Math.floor(luma[y * w + x])]++;
  }
  const threshold = otsuLevel(levels);
  let dark = 0;
  let total = 0;
  for (let y = part.y0; y <= part.y1; y++) {
    for (let x = part.x0; x <= part.x1; x++) {
      total++;
      if (luma[y * w + x] <= threshold) dark++;
    }
  }
  // With 300 dark pixels of 1000, dark is ink; with 700, bright is. A tie goes to dark.
  const isDark = dark <= total - dark;
  return Uint8Array.from(luma, (level, i) => {
    const [x, y] = [i % w, Math.floor(i / w)];
    const onFrame = x < FRAME || y < FRAME || x >= w - FRAME || y >= h - FRAME;
    return Number(!onFrame && level <= threshold === isDark);
  });
}

/**
 * Specks go before strokes are joined, so they can't link two glyphs.
 */
const glyphsOf = (ink: Uint8Array, { w, h }: Capsule): InkComponent[] =>
  mergeStrokes(inkComponents(ink, w, h).filter((part) => part.pts.length >= 3 && boxSize(part).h >= 3));

/** Joins the parts of a broken stroke, one above the other. A joined part is compared with all others anew. */
function mergeStrokes(parts: InkComponent[]): InkComponent[] {
  const joined = parts.sort((a, b) => a.x0 - b.x0);
  for (let i = 0; i < joined.length; i++) {
    for (let j = 0; j < joined.length; j++) {
      if (i === j || !areStacked(joined[i], joined[j])) continue;
      const [first, second] = [Math.min(i, j), Math.max(i, j)];
      const [a, b] = [joined[first], joined[second]];
      joined[first] = {
        pts: Int32Array.from([...a.pts, ...b.pts]),
        x0: Math.min(a.x0, b.x0),
        x1: Math.max(a.x1, b.x1),
        y0: Math.min(a.y0, b.y0),
        y1: Math.max(a.y1, b.y1),
      };
      joined.splice(second, 1);
      // The join may reach back to an earlier part, so the search resumes there with all partners.
      // It ends because each join shortens the list.
      i = first;
      j = -1;
    }
  }
  // Later steps rely on this left-to-right order when they take the last bracket or the first and
  // last digit.
  return joined.sort((a, b) => a.x0 - b.x0);
}

/**
 * At a height of 20, a glyph 10 wide is slim and one 11 wide isn't.
 */
const isSlim = (glyph: PixelBox): boolean => boxSize(glyph).w < 0.55 * boxSize(glyph).h;
const heightOf = (glyphs: readonly PixelBox[]): number =>
  upperMedian(glyphs.map((glyph) => boxSize(glyph).h));

/** What stands between the last two brackets. On pale capsules brackets are no higher than the digits beside them. */
function betweenBrackets(ctx: EngineContext, glyphs: readonly InkComponent[]) {
  // Heights of 20, 20, 26, 20, 20, 20 and 26 have the median 20, so the limit is 23 and the two
  // glyphs of 26 are brackets.
  const usual = heightOf(glyphs);
  const isBracket = (glyph: PixelBox) => isSlim(glyph) && boxSize(glyph).h > 1.15 * usual;
  let brackets = glyphs.filter(isBracket);
  let rescued = false;
  if (brackets.length < 2 && ctx.setting('LEG_QTY_PRESCUE')) {
    const wide = glyphs.filter((glyph) => !isSlim(glyph));
    const least = 0.92 * heightOf(wide);
    // Counts the empty columns between two glyphs: an end at 20 and a start at 24 leave 3, which
    // still passes.
    const beside = (a: PixelBox, b: PixelBox) => Math.max(a.x0 - b.x1, b.x0 - a.x1) - 1 <= 3;
    const found = glyphs.filter(
      (glyph) => isSlim(glyph) && boxSize(glyph).h >= least && wide.some((other) => beside(other, glyph)),
    );
    if (found.length >= 2) {
      brackets = found;
      rescued = true;
    }
  }
  const closing = brackets.at(-1);
  // The opening bracket must end before the closing one starts, so two that share columns never
  // make a pair.
  const opening = closing && brackets.findLast((bracket) => bracket.x1 < closing.x0);
  if (!opening) return null;
  // A rescue starts with at most one glyph of bracket height. If that one stands inside, it is
  // kept as a possible digit.
  const inside = glyphs.filter(
    (glyph) => glyph.x0 > opening.x1 && glyph.x1 < closing.x0 && (rescued || !isBracket(glyph)),
  );
  return { glyphs: inside, rescued };
}

/** Drops specks and whatever isn't on the digits' line. */
function keepAligned(glyphs: readonly PixelBox[]): PixelBox[] {
  const height = heightOf(glyphs);
  const centreOf = (glyph: PixelBox) => glyph.y0 + boxSize(glyph).h / 2;
  const centre = upperMedian(glyphs.map(centreOf));
  if (glyphs.length < 2) return [...glyphs];
  // With a median height of 20, heights from 12 to 27 stay if their centre is within 5 of the
  // median centre.
  return glyphs.filter((glyph) => {
    const { h } = boxSize(glyph);
    return h <= 1.35 * height && h >= 0.6 * height && Math.abs(centreOf(glyph) - centre) <= 0.25 * height;
  });
}

/** One box a digit; touching ones are cut at their thinnest column. Null when that can't be a quantity. */
function cutDigits(boxes: PixelBox[], ink: Uint8Array, w: number): PixelBox[] | null {
  if (!boxes.length) return null;
  const height = heightOf(boxes);
  let usual = upperMedian(boxes.map((box) => boxSize(box).w));
  if (boxes.length === 1) usual = Math.min(usual, Math.max(3, Math.round(0.8 * boxSize(boxes[0]).h)));
  // A lone box 40 wide and 20 high can't tell a digit's width by its own, so the height does: 0.62
  // * 20 = 12.4, which makes it three digits.
  const single = Math.min(usual, Math.max(2, 0.62 * height));
  const digits = boxes.flatMap((box) => cutWide(box, single, ink, w));
  const span = boxes[boxes.length - 1].x1 - boxes[0].x0 + 1;
  // Guards against lost digits: at 12 a digit, a span of 60 needs floor(60 / 14.4) = 4, so three
  // digits are refused.
  const least = Math.floor(span / Math.max(2, 1.2 * single));
  return digits.length > 0 && digits.length <= MOST_DIGITS && digits.length >= least ? digits : null;
}

function cutWide(box: PixelBox, single: number, ink: Uint8Array, w: number): PixelBox[] {
  const width = boxSize(box).w;
  if (width <= Math.max(4, 1.45 * single)) return [box];
  const count = Math.max(2, Math.min(4, Math.round(width / single)));
  const inkIn = (column: number) => {
    let sum = 0;
    for (let y = box.y0; y <= box.y1; y++) sum += ink[y * w + box.x0 + column];
    return sum;
  };
  const cuts = [0];
  for (let i = 1; i < count; i++) {
    // Looks up to 3 columns either side of an even split: 40 columns in three parts give 10 to 16
    // and 23 to 29. The leftmost of equally thin columns wins.
    const first = Math.max(1, Math.floor((i * width) / count) - 3);
    const last = Math.min(width - 2, first + 6);
    if (first > last) continue;
    let cut = first;
    for (let column = first; column <= last; column++) if (inkIn(column) < inkIn(cut)) cut = column;
    // Cuts must rise strictly, or a piece would be empty. There may thus be fewer pieces than
    // planned.
    if (cut > cuts[cuts.length - 1]) cuts.push(cut);
  }
  // Each piece ends just before the next cut: cuts at 0, 13 and 26 in a box from 100 to 139 give
  // 100 to 112, 113 to 125 and 126 to 139.
  return cuts.map((cut, i) => ({
    ...box,
    x0: box.x0 + cut,
    x1: (i + 1 < cuts.length ? box.x0 + cuts[i + 1] : box.x1 + 1) - 1,
  }));
}

/** How far each pixel is from the capsule's own brightness, 0 to 1. */
function softInk({ luma }: Capsule, ink: Uint8Array): Float32Array {
  const body = luma.filter((_, i) => !ink[i]);
  // The fallback is for a capsule that is all ink.
  const level = body.length ? body.reduce((sum, value) => sum + value, 0) / body.length : 128;
  // Starting at 1 avoids a division by zero on a flat capsule. At a level of 200 and a reach of
  // 150, a luma of 125 becomes 0.5, as a bright 275 would if it existed.
  const reach = luma.reduce((most, value) => Math.max(most, Math.abs(value - level)), 1);
  return luma.map((value) => Math.abs(value - level) / reach);
}
