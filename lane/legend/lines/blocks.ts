import { colourDistance, type Rgb } from '../../colour/lab.ts';
import { type InkComponent, inkComponents } from '../../glyph/ink.ts';
import { commonestColour, medianColour, pixelsIn } from '../../image/box-pixels.ts';
import { boxSize, type PixelBox, sharedSize, takeIn } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';
import { onceAPage } from '../paper/once-a-page.ts';
import { cutByColour, cutJoinedBars } from './joined-bars.ts';
import { findLowBars, hasWholeEdges, isLow } from './low-bars.ts';

/** A field of one colour on the paper. */
export interface Block extends PixelBox {
  colour: Rgb;
}

/** From this sum of channels on a pixel is paper. */
const PAPER = 732;
/** Neighbours that differ by more, all channels added up, belong to two colours. */
const EDGE = 30;
/** From these sums on a pixel may be a blurred gap between two bars. */
const GAPS = [690, 640];
/** From this distance on two halves of a field have colours of their own. */
const TWO_COLOURS = 40;
const SOLID = 0.6;
const SMALLEST = 9;
const LARGEST = 260;

/** Only bars of like colours, joined, are wider than half a page. */
const isLegendSized = ({ w, h }: { w: number; h: number }, pageWidth: number): boolean =>
  Math.min(w, h) >= SMALLEST && h <= LARGEST && (w <= pageWidth / 2 || h <= 0.08 * pageWidth);

/** The plain coloured fields of a legend, on white paper and outside the grid. */
export const findBlocks = onceAPage(blocksAround);

function blocksAround(image: PixelImage, grid: PixelBox): readonly Block[] {
  const fields = plainFields(image, grid);
  // A bold letter is a small field of its own, but not as solid as blocks are.
  const usual = upperMedian(fields.filter(({ share }) => share >= SOLID).map(({ area }) => area));
  const blocks = fields.filter(({ area }) => area >= 0.35 * usual).map(({ block }) => grown(image, block));
  const parts = joinParts(blocks);
  const whole = aloneOnPaper(image, grid, parts);
  const all = [...whole, ...parts.filter((part) => !whole.some((block) => shares(part, block) > 0.5))];
  return cutJoinedBars(all).flatMap((bars, i) =>
    bars.length === 1
      ? all[i]
      : bars.map((bar) => ({ ...bar, colour: commonestColour(image.rgb, pixelsIn(image, bar)) })),
  );
}

interface PlainField {
  block: Block;
  area: number;
  /** How much of it is plain. */
  share: number;
}

/** Fields of plain pixels as large as a legend's, cut where two colours meet. */
function plainFields(image: PixelImage, grid: PixelBox): PlainField[] {
  const { w, h } = image;
  const mayBeBlock = (field: PixelBox) => !touches(field, grid) && isLegendSized(boxSize(field), w);
  return inkComponents(plainPixels(image, grid), w, h, false, mayBeBlock).flatMap((field) => {
    const parts = cutByColour(image, field);
    return parts.flatMap(({ pts, ...box }) => {
      const size = boxSize(box);
      const area = size.w * size.h;
      const share = pts.length / area;
      if (!isLegendSized(size, w) || share < 0.3) return [];
      const colour = medianColour(image, pts);
      // Lines around white bands hang together with the bars above them.
      const block = parts.length > 1 ? areaOfColour(image, pts, box, colour) : null;
      return [{ block: { ...(block ?? box), colour }, area, share }];
    });
  });
}

/** 1 for pixels outside the grid that are no paper and go on in their colour to the right and below. */
function plainPixels({ rgb, w, h }: PixelImage, grid: PixelBox): Uint8Array {
  const plain = new Uint8Array(w * h);
  for (let y = 0; y < h - 1; y++) {
    const beside = y >= grid.y0 && y <= grid.y1;
    for (let x = 0; x < w - 1; x++) {
      if (beside && x >= grid.x0 && x <= grid.x1) {
        x = grid.x1;
        continue;
      }
      const at = (y * w + x) * 3;
      if (rgb[at] + rgb[at + 1] + rgb[at + 2] >= PAPER) continue;
      const across =
        Math.abs(rgb[at] - rgb[at + 3]) +
        Math.abs(rgb[at + 1] - rgb[at + 4]) +
        Math.abs(rgb[at + 2] - rgb[at + 5]);
      if (across > EDGE) continue;
      const below = at + 3 * w;
      const down =
        Math.abs(rgb[at] - rgb[below]) +
        Math.abs(rgb[at + 1] - rgb[below + 1]) +
        Math.abs(rgb[at + 2] - rgb[below + 2]);
      if (down <= EDGE) plain[y * w + x] = 1;
    }
  }
  return plain;
}

/** Rulers are printed right at the grid, on cells that look like many pale blocks of one size. */
const touches = (box: PixelBox, grid: PixelBox): boolean =>
  box.x0 <= grid.x1 + 4 && box.x1 >= grid.x0 - 4 && box.y0 <= grid.y1 + 4 && box.y1 >= grid.y0 - 4;

/**
 * Blocks that stand alone on the paper, in their whole size. On small or blurred ones hardly a pixel is plain, so those
 * count too that are as large as others with a plain field.
 */
function aloneOnPaper(image: PixelImage, grid: PixelBox, fields: readonly Block[]): Block[] {
  const isBlockSized = (field: PixelBox) => isLow(field) || isLegendSized(boxSize(field), image.w);
  const onPaper = fieldsOnPaper(image, grid, PAPER, isBlockSized);
  const bars = findBars(image, grid, onPaper);
  const others = onPaper.filter((field) => !bars.some((bar) => shares(bar, field) > 0.5));
  const found = others.flatMap(({ pts, ...box }): Block[] => {
    if (!isLegendSized(boxSize(box), image.w)) return [];
    const colour = medianColour(image, pts);
    const area = areaOfColour(image, pts, box, colour);
    return area ? [{ ...area, colour }] : [];
  });
  const hasField = (block: Block) => fields.some((field) => shares(field, block) > 0.7);
  const sizes = found.filter(hasField).map(boxSize);
  const isLike = (size: number, other: number) => size > 0.7 * other && size < 1.4 * other;
  // A title's bold letters are fields, too, so there is no one usual size.
  const alone = found.filter((block) => {
    const { w: width, h: height } = boxSize(block);
    return hasField(block) || sizes.some((size) => isLike(width, size.w) && isLike(height, size.h));
  });
  return [...bars, ...alone];
}

/**
 * Low bars, whose small print may cover most of them. Hardly any gap is left between them where a picture's resizing
 * blurred it, but it is brighter than they are.
 */
function findBars(image: PixelImage, grid: PixelBox, onPaper: readonly InkComponent[]): Block[] {
  if (!onPaper.some(isLow)) return [];
  const looks = [onPaper, ...GAPS.map((gap) => fieldsOnPaper(image, grid, gap, isLow))];
  const { bars } = looks
    .map((fields) => findLowBars(fields.filter((field) => isLow(field) && hasWholeEdges(field, image.w))))
    .reduce((best, other) => (other.single > best.single ? other : best));
  return bars.flatMap((bar) => {
    const middle = (bar.x0 + bar.x1) >> 1;
    const [left, right] = [
      { ...bar, x1: middle },
      { ...bar, x0: middle },
    ];
    // Some legends print the quantity on a white half.
    const isPlain = colourDistance(colourAround(image, left, 1), colourAround(image, right, 1)) < TWO_COLOURS;
    return isPlain ? [{ ...bar, colour: colourAround(image, bar, 2) }] : [];
  });
}

/** The colour of a bar above and below its print, so many pixels from its edges. */
function colourAround(image: PixelImage, { x0, x1, y0, y1 }: PixelBox, inset: number): Rgb {
  const lineAt = (y: number) => [...pixelsIn(image, { x0: x0 + 2, x1: x1 - 2, y0: y, y1: y })];
  const margins = [...lineAt(y0 + inset), ...lineAt(y1 - inset)];
  return medianColour(image, Int32Array.from(margins));
}

/** The share of `part` that lies in `whole`. */
function shares(part: PixelBox, whole: PixelBox): number {
  const shared = sharedSize(part, whole);
  const { w, h } = boxSize(part);
  return (Math.max(0, shared.w) * Math.max(0, shared.h)) / (w * h);
}

/** The columns and rows that are full of a colour; null when there is too little of it, as where several blocks touch. */
function areaOfColour(
  { rgb, w }: PixelImage,
  pixels: Int32Array,
  box: PixelBox,
  colour: Rgb,
): PixelBox | null {
  const size = boxSize(box);
  const columns = new Uint32Array(size.w);
  const rows = new Uint32Array(size.h);
  let count = 0;
  for (const pixel of pixels) {
    const at = pixel * 3;
    if (colourDistance([rgb[at], rgb[at + 1], rgb[at + 2]], colour) > 50) continue;
    columns[(pixel % w) - box.x0]++;
    rows[Math.floor(pixel / w) - box.y0]++;
    count++;
  }
  if (count < 0.55 * pixels.length) return null;
  const [left, right] = fullRun(columns, 0.3 * size.h);
  const [top, bottom] = fullRun(rows, 0.3 * size.h);
  return { x0: box.x0 + left, x1: box.x0 + right, y0: box.y0 + top, y1: box.y0 + bottom };
}

/** The longest run of well-filled lines; print may thin out a few of them, but never hides a line as white bands do. */
function fullRun(counts: Uint32Array, gap: number): [first: number, last: number] {
  const most = counts.reduce((a, b) => Math.max(a, b));
  const runs: [number, number][] = [];
  let isCut = true;
  for (const [i, count] of counts.entries()) {
    const run = runs.at(-1);
    if (count < 0.08 * most) isCut = true;
    if (count < 0.35 * most) continue;
    if (run && !isCut && i - run[1] <= gap + 1) run[1] = i;
    else runs.push([i, i]);
    isCut = false;
  }
  return runs.reduce((a, b) => (b[1] - b[0] > a[1] - a[0] ? b : a));
}

/** What hangs together that is darker than `paper`, the sum of its channels, and has a size that `fits`. */
function fieldsOnPaper(
  { rgb, w, h }: PixelImage,
  grid: PixelBox,
  paper: number,
  fits: (field: PixelBox) => boolean,
): InkComponent[] {
  const mask = new Uint8Array(w * h);
  for (let i = 0; i < mask.length; i++)
    mask[i] = Number(rgb[3 * i] + rgb[3 * i + 1] + rgb[3 * i + 2] < paper);
  for (let y = grid.y0; y <= grid.y1; y++) mask.fill(0, y * w + grid.x0, y * w + grid.x1 + 1);
  return inkComponents(mask, w, h, false, ({ count, ...field }) => {
    const size = boxSize(field);
    return count >= 0.5 * size.w * size.h && fits(field) && !touches(field, grid);
  });
}

/** Large print may cut a block's field in two: it goes on as far as its colour does above or below the print. */
function grown({ rgb, w }: PixelImage, block: Block): Block {
  const { y0, y1, colour } = block;
  const isSame = (x: number, y: number) => {
    const at = (y * w + x) * 3;
    return colourDistance([rgb[at], rgb[at + 1], rgb[at + 2]], colour) < 20;
  };
  const goesOn = (x: number) => x >= 0 && x < w && (isSame(x, y0 + 1) || isSame(x, y1 - 1));
  let { x0, x1 } = block;
  while (goesOn(x0 - 1)) x0--;
  while (goesOn(x1 + 1)) x1++;
  return { ...block, x0, x1 };
}

function joinParts(fields: readonly Block[]): Block[] {
  const blocks: Block[] = [];
  for (const field of [...fields].sort((a, b) => a.x0 - b.x0)) {
    const other = blocks.find(
      (block) =>
        field.x0 <= block.x1 + 2 &&
        Math.abs(block.y0 - field.y0) + Math.abs(block.y1 - field.y1) <= 6 &&
        colourDistance(field.colour, block.colour) < 14,
    );
    if (other) takeIn(other, field);
    else blocks.push({ ...field });
  }
  return blocks;
}
