import type { PixelBox } from '../glyph/ink.ts';
import { luma709 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';
import { upperMedian } from '../math/numeric.ts';
import { type Run, runLength, runsOf } from '../math/runs.ts';

/** How much darker than the paper ink is. */
const DARKER = 50;
const LOWEST = 8;
const HIGHEST = 0.1;
/** Lines in which a title is looked for, and how many parts far from each other one may have: keys and rulers have more. */
const LINES = 8;
const PARTS = 3;
/** The gap between such parts, and between words, as shares of a line's height. */
const APART = 2;
const SPACE = 0.26;
/** Digits stand in columns of this width: around a "1" there's more paper. */
const DIGIT = 0.5;

/** Lines of print down to a row of the picture that may be titles, the lowest first, each cut into words. */
export function titleLines(image: PixelImage, end: number): PixelBox[][] {
  const { rgb, w } = image;
  const luma = new Uint8Array(w * end);
  for (let i = 0; i < luma.length; i++) luma[i] = luma709(rgb, i * 3);
  const isInk = darkerThanPaper(luma, w, end);

  const lines: PixelBox[][] = [];
  const highest = HIGHEST * Math.max(w, image.h);
  let bottom = -1;
  for (let y = end - 1; y >= -1 && lines.length < LINES; y--) {
    let ink = 0;
    for (let x = 0; y >= 0 && x < w; x += 2) ink += Number(isInk(x, y));
    if (ink >= Math.max(3, 0.002 * w)) {
      if (bottom < 0) bottom = y;
      continue;
    }
    if (bottom - y >= LOWEST && bottom - y < highest) {
      const words = wordsBetween(isInk, image, y + 1, bottom);
      if (words) lines.push(words);
    }
    bottom = -1;
  }
  return lines;
}

/** Patches of a page in which print covers less than half of the paper, in pixels of a picture a thousand wide. */
const PATCH = { w: 64, h: 16 };

/**
 * Tells what is printed on paper. Its brightness is taken patch by patch, since light falls unevenly on photographs and
 * screenshots show more than the page; what is no darker than the next patch belongs to that one's ground.
 */
function darkerThanPaper(luma: Uint8Array, w: number, h: number): (x: number, y: number) => boolean {
  // Titles are as large as their pages.
  const scale = Math.max(1, w / 1000);
  const patch = { w: Math.round(PATCH.w * scale), h: Math.round(PATCH.h * scale) };
  const columns = Math.ceil(w / patch.w);
  const grounds = Array.from({ length: Math.ceil(h / patch.h) }, (_, row) =>
    Array.from({ length: columns }, (_, column) => {
      const some: number[] = [];
      for (let y = row * patch.h; y < Math.min(h, (row + 1) * patch.h); y += 2) {
        for (let x = column * patch.w; x < Math.min(w, (column + 1) * patch.w); x += 3)
          some.push(luma[y * w + x]);
      }
      return upperMedian(some);
    }),
  );
  const darkest = grounds.map((row) =>
    row.map((ground, i) => Math.min(ground, row[i - 1] ?? 255, row[i + 1] ?? 255)),
  );
  return (x, y) => luma[y * w + x] < darkest[Math.floor(y / patch.h)][Math.floor(x / patch.w)] - DARKER;
}

/** The words between two rows; null where they lie scattered. */
function wordsBetween(
  isInk: (x: number, y: number) => boolean,
  { w, h }: PixelImage,
  y0: number,
  y1: number,
): PixelBox[] | null {
  const height = y1 - y0 + 1;
  const isInked = Array.from({ length: w }, (_, x) => {
    let y = y0;
    while (y <= y1 && !isInk(x, y)) y++;
    return Number(y <= y1);
  });
  const words: Run[] = [];
  let parts = 1;
  let narrow = 0;
  for (const glyph of runsOf(isInked, Boolean)) {
    const word = words[words.length - 1];
    const gap = word ? glyph[0] - word[1] - 1 : 0;
    const lacking = Math.max(0, DIGIT * height - runLength(glyph)) / 2;
    if (word && gap - narrow - lacking <= SPACE * height) word[1] = glyph[1];
    else words.push([...glyph]);
    narrow = lacking;
    parts += Number(gap > APART * height);
  }
  if (parts > PARTS) return null;
  const room = Math.ceil(0.12 * height);
  return words.map(([x0, x1]) => ({
    x0: Math.max(0, x0 - room),
    x1: Math.min(w - 1, x1 + room),
    y0: Math.max(0, y0 - room),
    y1: Math.min(h - 1, y1 + room),
  }));
}
