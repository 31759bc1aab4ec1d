import type { ModelSession } from '../../core/sessions.ts';
import { luma601 } from '../../image/luma.ts';
import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { bodyColour } from './body.ts';
import { digitCellOf, findPaperDigits, type PaperPrint } from './paper-digits.ts';
import { type ChipQuantity, type CodeBox, readDigits } from './quantity.ts';

const FEWEST = 3;
/** Under a lower box, such as a bare code, stands the next row of codes. */
const LOWEST_BLOCK = 40;
const MOST_DIGITS = 4;
/** Print has no colour of its own. */
const GREY = 40;

/**
 * Reads quantities that stand as plain text further below coloured blocks. `codeBoxes` says where codes were read: a
 * legend has at least three in a row, and most of a row have a quantity.
 */
export async function readQuantitiesBelow(
  image: PixelImage,
  model: ModelSession,
  codeBoxes: readonly CodeBox[],
): Promise<ChipQuantity[]> {
  const rows = rowsOf(codeBoxes)
    .filter((row) => row.length >= FEWEST)
    .map((row) => ({ blocks: row.length, found: row.flatMap((block) => printBelow(image, block) ?? []) }));
  const kept = rows.filter(({ blocks, found }) => found.length >= Math.ceil(0.6 * blocks));
  const found = kept.flatMap((row) => row.found);
  if (found.length < FEWEST) return [];
  const digits = await readDigits(
    model,
    found.flatMap(({ print }) => print.digits.map((digit) => digitCellOf(print, digit))),
  );
  return found.map(({ block, print }) => ({
    code: block.code,
    body: bodyColour(image, block.box),
    digits: digits.splice(0, print.digits.length),
    by: 'below',
    readCode: block.code,
  }));
}

const middle = ({ y0, y1 }: PixelBox): number => (y0 + y1) / 2;

function rowsOf(codeBoxes: readonly CodeBox[]): CodeBox[][] {
  const rows: CodeBox[][] = [];
  const byPlace = codeBoxes.toSorted((a, b) => middle(a.box) - middle(b.box));
  for (const block of byPlace) {
    const { w, h } = boxSize(block.box);
    if (w < 10 || h < 8) continue;
    const row = rows.find(([first]) => {
      const reach = 0.4 * Math.max(h, boxSize(first.box).h);
      return Math.abs(middle(first.box) - middle(block.box)) <= reach;
    });
    if (row) row.push(block);
    else rows.push([block]);
  }
  return rows;
}

/** The digits of the first line of text under a block; null when that is no number, or the block no colour. */
function printBelow(image: PixelImage, block: CodeBox): { block: CodeBox; print: PaperPrint } | null {
  const { x0, x1 } = block.box;
  const { w, h } = boxSize(block.box);
  if (h < LOWEST_BLOCK || !isColoured(image, block.box)) return null;
  const line = lineBelow(image, block.box);
  const height = line && line.to - line.from + 1;
  if (!line || !height || height < 5 || height > Math.max(26, Math.round(0.8 * h))) return null;
  const window = {
    x0: Math.max(0, Math.round(x0 + 0.06 * w)),
    x1: Math.min(image.w - 1, Math.round(x1 - 0.06 * w)),
    y0: Math.max(0, line.from - 2),
    y1: Math.min(image.h - 1, line.to + 2),
  };
  const size = boxSize(window);
  const print = size.w < 8 || size.h < 8 ? null : findPaperDigits(image, window);
  return print && print.digits.length > 0 && print.digits.length <= MOST_DIGITS ? { block, print } : null;
}

/** A pixel's brightness, and how far its channels lie apart. */
function look({ rgb, w }: PixelImage, x: number, y: number): { luma: number; spread: number } {
  const [red, green, blue] = rgb.subarray(3 * (y * w + x), 3 * (y * w + x) + 3);
  return {
    luma: luma601(red, green, blue),
    spread: Math.max(red, green, blue) - Math.min(red, green, blue),
  };
}

function isColoured(image: PixelImage, { x0, x1, y0, y1 }: PixelBox): boolean {
  const [insetX, insetY] = [0.15 * (x1 - x0 + 1), 0.15 * (y1 - y0 + 1)];
  let [coloured, all] = [0, 0];
  for (let y = Math.round(y0 + insetY); y <= Math.round(y1 - insetY); y++) {
    for (let x = Math.round(x0 + insetX); x <= Math.round(x1 - insetX); x++, all++) {
      const { luma, spread } = look(image, x, y);
      if (spread >= GREY && luma < 235) coloured++;
    }
  }
  return coloured >= 0.1 * all;
}

/** The first rows of pixels below a block that carry dark print. */
function lineBelow(image: PixelImage, { x0, x1, y0, y1 }: PixelBox): { from: number; to: number } | null {
  const inset = 0.1 * (x1 - x0 + 1);
  const [left, right] = [Math.round(x0 + inset), Math.round(x1 - inset)];
  const end = Math.min(image.h - 1, Math.round(y1 + 3.5 * (y1 - y0 + 1)));
  const isPrinted = (y: number): boolean => {
    let [ink, all] = [0, 0];
    for (let x = left; x <= right; x += 2, all++) {
      const { luma, spread } = look(image, x, y);
      if (luma < 190 && spread < GREY) ink++;
    }
    return ink >= 0.04 * all && ink <= 0.7 * all;
  };
  let from = Math.round(y1) + 2;
  while (from <= end && !isPrinted(from)) from++;
  if (from > end) return null;
  let to = from;
  while (to < end && isPrinted(to + 1)) to++;
  return { from, to };
}
