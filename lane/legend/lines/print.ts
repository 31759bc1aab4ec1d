import { type InkMask, inkBox, inkBoxes, inkByLevel } from '../../glyph/ink.ts';
import { boxSize, type PixelBox, sharedSize, takeIn } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { findInk } from '../code-cell.ts';
import type { Block } from './blocks.ts';

/** A line of print: the glyphs that stand side by side, and the block that they are printed on, if any. */
export interface PrintedLine extends PixelBox {
  on: Block | null;
}

/** Thin print is far from black. */
const DARK = 620;
const FAINT = 690;
/** Ink, and what may be the rest of a blurred letter. */
const INK = 1;
const TRACE = 2;
const SMALLEST = 5;
const LARGEST = 90;
/** Blocks up to this height may carry print too small to be told apart. */
const LOW = 26;

/** Print on paper: dark, outside the grid and outside all blocks. */
export function linesOnPaper(
  { rgb, w, h }: PixelImage,
  grid: PixelBox,
  blocks: readonly Block[],
): PrintedLine[] {
  const ink = new Uint8Array(w * h);
  for (let pixel = 0; pixel < ink.length; pixel++) {
    const sum = rgb[pixel * 3] + rgb[pixel * 3 + 1] + rgb[pixel * 3 + 2];
    ink[pixel] = sum < DARK ? INK : sum < FAINT ? TRACE : 0;
  }
  // A block as pale as paper hides no print; what is taken for one may be a shadow or a watermark.
  const dark = blocks.filter(({ colour: [red, green, blue] }) => red + green + blue < DARK + 40);
  for (const box of [grid, ...dark]) clearBox({ ink, w, h }, box);
  const isOn = (line: PixelBox, block: Block) =>
    line.x0 >= block.x0 - 2 && line.x1 <= block.x1 + 2 && line.y0 >= block.y0 - 2 && line.y1 <= block.y1 + 2;
  return linesOf({ ink, w, h })
    .filter((line) => !blocks.some((block) => isOn(line, block)))
    .map((line) => ({ ...line, on: null }));
}

/** Takes out a box's ink, with its soft edges as far as they go on; print may begin right behind them. */
function clearBox({ ink, w, h }: InkMask, box: PixelBox): void {
  const rim = 2 + Math.round(0.08 * Math.min(60, box.y1 - box.y0));
  const [left, right] = [Math.max(0, box.x0 - rim), Math.min(w - 1, box.x1 + rim)];
  for (let y = Math.max(0, box.y0 - 1); y <= Math.min(h - 1, box.y1 + 1); y++) {
    ink.fill(0, y * w + left, y * w + right + 1);
  }
  for (let x = left; x <= right; x++) {
    for (let y = box.y0 - 2; y >= Math.max(0, box.y0 - rim) && ink[y * w + x]; y--) ink[y * w + x] = 0;
    for (let y = box.y1 + 2; y <= Math.min(h - 1, box.y1 + rim) && ink[y * w + x]; y++) ink[y * w + x] = 0;
  }
}

/** Print on a block, dark or light. */
export function linesOnBlock(image: PixelImage, block: Block): PrintedLine[] {
  // Blurred edges belong neither to the block nor to its print.
  const rim = Math.round(0.05 * Math.min(block.x1 - block.x0, block.y1 - block.y0));
  const inner = {
    x0: Math.max(0, block.x0 + rim),
    x1: Math.min(image.w - 1, block.x1 - rim),
    y0: Math.max(0, block.y0 + rim),
    y1: Math.min(image.h - 1, block.y1 - rim),
  };
  const { distances, w: width, h: height } = findInk(image, { ...inner, cc: block.colour }, 1);
  // A block is plain: whatever differs from it is print.
  const levels = distances.slice().sort();
  const contrast = levels[Math.floor(0.98 * levels.length)];
  const [print, trace] = [Math.max(50, 0.3 * contrast), Math.max(35, 0.15 * contrast)];
  const ink = inkByLevel(distances, (distance) => (distance > print ? INK : distance > trace ? TRACE : 0));
  const mask = { ink, w: width, h: height };
  // Frames and the paper behind round corners touch the edge.
  const lines = linesOf(mask, true);
  return (lines.length ? lines : smallPrint(mask)).map((line) => ({
    x0: line.x0 + inner.x0,
    x1: line.x1 + inner.x0,
    y0: line.y0 + inner.y0,
    y1: line.y1 + inner.y0,
    on: block,
  }));
}

/** On a low block blurred letters hang together with each other and with the edge: all ink in its middle is one line. */
function smallPrint({ ink, w, h }: InkMask): PixelBox[] {
  const [across, down] = [Math.round(0.25 * h), Math.round(0.16 * h)];
  const middle = ink.map((value, i) => {
    const x = i % w;
    const y = (i - x) / w;
    return Number(value === INK && x >= across && x < w - across && y >= down && y < h - down);
  });
  const line = h <= LOW ? inkBox({ ink: middle, w, h }) : null;
  if (!line) return [];
  const size = boxSize(line);
  return size.h >= SMALLEST - 1 && size.w >= size.h ? [line] : [];
}

/** Frames and rules around print, whole or in part. */
const encloses = (frame: PixelBox, glyph: PixelBox): boolean =>
  frame !== glyph &&
  frame.x0 <= glyph.x0 &&
  frame.x1 >= glyph.x1 &&
  frame.y0 < glyph.y0 &&
  frame.y1 > glyph.y1;

/** Joins glyph-sized ink to lines. */
function linesOf(mask: InkMask, isFramed = false): PixelBox[] {
  const lines: PixelBox[] = [];
  for (const { x0, x1, y0, y1 } of glyphsOf(mask, isFramed)) {
    const glyph = { x0, x1, y0, y1 };
    const line = lines.findLast((other) => goesOnWith(other, glyph));
    if (line) takeIn(line, glyph);
    else lines.push(glyph);
  }
  for (const line of lines) takeInTraces(mask, line);
  return joined(lines);
}

/** Ink as large as letters, from left to right. */
function glyphsOf({ ink, w, h }: InkMask, isFramed: boolean): PixelBox[] {
  const touchesEdge = (glyph: PixelBox) =>
    // Print fills low blocks up to their edges, so only what reaches from one to the other is none.
    h <= LOW
      ? glyph.y0 === 0 && glyph.y1 === h - 1
      : glyph.x0 <= 1 || glyph.y0 <= 1 || glyph.x1 >= w - 2 || glyph.y1 >= h - 2;
  const parts = inkBoxes(
    inkByLevel(ink, (value) => Number(value === INK)),
    w,
    h,
  )
    .filter((glyph) => {
      const size = boxSize(glyph);
      // A frame without print, where no letter is as thin.
      const isHollow = Math.min(size.w, size.h) >= 12 && glyph.count < 0.18 * size.w * size.h;
      return (
        size.h >= SMALLEST &&
        size.h <= LARGEST &&
        size.w < 6 * size.h &&
        !isHollow &&
        !(isFramed && touchesEdge(glyph))
      );
    })
    .sort((a, b) => a.x0 - b.x0);
  return parts.filter((part) => !parts.some((other) => encloses(part, other)));
}

function goesOnWith(line: PixelBox, glyph: PixelBox): boolean {
  const [higher, lower] = boxSize(glyph).h >= boxSize(line).h ? [glyph, line] : [line, glyph];
  const [tall, low] = [boxSize(higher).h, boxSize(lower).h];
  // A rule beside the print is higher than any letter, and thin.
  const isRule = tall > 1.7 * low && higher.x1 - higher.x0 < 0.2 * tall;
  const isLevel = sharedSize(line, glyph).h >= 0.5 * low && tall <= 3 * low;
  return isLevel && !isRule && glyph.x0 - line.x1 <= 0.8 * tall;
}

/** Letters of one line may first have been taken for two. */
function joined(lines: readonly PixelBox[]): PixelBox[] {
  const whole: PixelBox[] = [];
  for (const line of lines) {
    const other = whole.find((known) => {
      const shared = sharedSize(known, line);
      const [a, b] = [boxSize(known), boxSize(line)];
      return shared.w > 0.3 * Math.min(a.w, b.w) && shared.h > 0.7 * Math.max(a.h, b.h);
    });
    if (other) takeIn(other, line);
    else whole.push({ ...line });
  }
  return whole;
}

/** A line that lost a blurred letter at its end would read as another number. */
export function takeInTraces({ ink, w }: InkMask, line: PixelBox): void {
  const height = line.y1 - line.y0 + 1;
  const near = Math.ceil(0.35 * height);
  const hasTrace = (x: number) => {
    let count = 0;
    for (let y = line.y0; y <= line.y1; y++) if (ink[y * w + x]) count++;
    return x >= 0 && x < w && count >= 0.2 * height;
  };
  const steps = Array.from({ length: near }, (_, i) => near - i);
  const most = 2 * height;
  const { x0, x1 } = line;
  for (let step = 1; step && x0 - line.x0 < most; line.x0 -= step) {
    step = steps.find((away) => hasTrace(line.x0 - away)) ?? 0;
  }
  for (let step = 1; step && line.x1 - x1 < most; line.x1 += step) {
    step = steps.find((away) => hasTrace(line.x1 + away)) ?? 0;
  }
}
