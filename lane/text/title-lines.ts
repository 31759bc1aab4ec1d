import type { GridGeometry } from '../geometry/lattice.ts';
import { cropped } from '../image/cut.ts';
import { luma709 } from '../image/luma.ts';
import type { PixelBox } from '../image/pixel-box.ts';
import type { PixelImage } from '../image/types.ts';
import { upperMedian } from '../math/numeric.ts';
import { type Run, runLength, runsOf } from '../math/runs.ts';

/** How much darker than the paper ink is, and what share of the paper's brightness in dim light. */
const DARKER = 50;
const DARKER_SHARE = 0.3;
/** How far beyond the grid's columns print is looked for on photographs, in cells: further off may lie a table. */
const BESIDE = 1.5;
/** How much of a title may lie further off, in its heights. */
const REST = 10;
/** A row of print crosses more strokes than one through a sheet's edges. */
const STROKES = 3;
const LOWEST = 8;
const HIGHEST = 0.1;
/** Lines in which a title is looked for, and how many parts far from each other one may have: keys and rulers have more. */
const LINES = 8;
const PARTS = 3;
/** A line with more words, or parts of long ones, is a ruler or a row of cells. */
const WORDS = 12;
/** The gap between such parts, and between words, as shares of a line's height. */
const APART = 2;
const SPACE = 0.26;
/** A word's length that the text reader takes, in heights. */
const LONGEST = 5;
/** Digits stand in columns of this width: around a "1" there's more paper. */
const DIGIT = 0.5;

/** A word of a line; a long one is cut into parts, each glued to the one before it. */
export interface TitleWord extends PixelBox {
  isGlued: boolean;
}

/** The part of a picture in which a grid's title may stand; its last column and row are excluded. */
export const placeOfTitle = (
  { w, h }: PixelImage,
  { originX, originY, cols, pitchX, pitchY }: GridGeometry,
  isPhoto: boolean,
): PixelBox => ({
  x0: isPhoto ? Math.max(0, Math.round(originX - BESIDE * pitchX)) : 0,
  x1: isPhoto ? Math.min(w, Math.round(originX + (cols + BESIDE) * pitchX)) : w,
  y0: 0,
  y1: Math.min(h, Math.round(originY + 2 * pitchY)),
});

/**
 * Lines of print above a grid that may be titles, the lowest first, each cut into words. Then those in its first rows: a
 * lattice may have taken the title in, but most often they are beads.
 */
export function* titleLines(image: PixelImage, loc: GridGeometry, isPhoto: boolean): Generator<TitleWord[]> {
  const above = placeOfTitle(image, loc, isPhoto);
  const isInGrid = ([{ y0, y1 }]: readonly TitleWord[]) => y0 + y1 > 2 * loc.originY;
  for (const isLight of [false, true]) {
    // Some apps write the title in light letters on a coloured bar.
    const lines = linesIn(image, above, isLight);
    for (const line of lines.sort((a, b) => Number(isInGrid(a)) - Number(isInGrid(b))))
      yield wholeLine(image, above, isLight, line);
  }
}

/** The lines of print within a part of a picture whose last column and row are excluded. */
function linesIn(image: PixelImage, { x0, x1, y0, y1 }: PixelBox, isLight: boolean): TitleWord[][] {
  const part = cropped(image, { x: x0, y: y0, w: x1 - x0, h: y1 - y0 });
  const luma = new Uint8Array(part.w * part.h);
  for (let i = 0; i < luma.length; i++) {
    const value = luma709(part.rgb, i * 3);
    luma[i] = isLight ? 255 - value : value;
  }
  const lines = linesOfPrint(luma, part, HIGHEST * Math.max(image.w, image.h));
  return lines.map((words) =>
    words.map((word) => ({
      ...word,
      ...{ x0: word.x0 + x0, x1: word.x1 + x0, y0: word.y0 + y0, y1: word.y1 + y0 },
    })),
  );
}

/** A line that a part of a picture cuts, with the rest of it: a title may begin above columns that weren't found. */
function wholeLine(image: PixelImage, part: PixelBox, isLight: boolean, line: TitleWord[]): TitleWord[] {
  const { x0, y0, y1 } = line[0];
  const height = y1 - y0;
  const more = (gap: number) => (gap < height ? REST * height : 0);
  const wide = {
    x0: Math.max(0, part.x0 - more(x0 - part.x0)),
    x1: Math.min(image.w, part.x1 + more(part.x1 - line[line.length - 1].x1)),
    y0: Math.max(0, y0 - (height >> 1)),
    y1: Math.min(image.h, y1 + (height >> 1)),
  };
  if (wide.x0 === part.x0 && wide.x1 === part.x1) return line;
  const middle = (y0 + y1) / 2;
  return linesIn(image, wide, isLight).find(([word]) => word.y0 < middle && word.y1 > middle) ?? line;
}

function linesOfPrint(luma: Uint8Array, part: PixelImage, highest: number): TitleWord[][] {
  const { w, h } = part;
  const ink = darkerThanPaper(luma, w, h);
  // Frames and a sheet's edges pass by its title.
  clearLongRuns(ink, w, h, highest);
  const isInk = (x: number, y: number) => ink[y * w + x] > 0;

  const lines: TitleWord[][] = [];
  let bottom = -1;
  for (let y = h - 1; y >= -1 && lines.length < LINES; y--) {
    let strokes = 0;
    for (let i = y * w + 1; y >= 0 && i < (y + 1) * w; i++) strokes += ink[i] & ~ink[i - 1];
    if (strokes >= STROKES) {
      if (bottom < 0) bottom = y;
      continue;
    }
    if (bottom - y >= LOWEST && bottom - y < highest) {
      const words = wordsBetween(isInk, part, y + 1, bottom);
      if (words) lines.push(words);
    }
    bottom = -1;
  }
  return lines;
}

/** Patches of a page in which print covers less than half of the paper, in pixels of a picture a thousand wide. */
const PATCH = { w: 64, h: 16 };

/**
 * What is printed on paper. Its brightness is taken patch by patch, since light falls unevenly on photographs and
 * screenshots show more than the page; what is no darker than the next patch belongs to that one's ground.
 */
function darkerThanPaper(luma: Uint8Array, w: number, h: number): Uint8Array {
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
  const limits = darkest.map((row) => row.map((ground) => ground - Math.min(DARKER, DARKER_SHARE * ground)));
  const ink = new Uint8Array(luma.length);
  for (let y = 0, i = 0; y < h; y++) {
    const limitsHere = limits[Math.floor(y / patch.h)];
    for (let x = 0; x < w; x++, i++) ink[i] = Number(luma[i] < limitsHere[Math.floor(x / patch.w)]);
  }
  return ink;
}

/** The words between two rows; null where they lie scattered or are too many. */
function wordsBetween(
  isInk: (x: number, y: number) => boolean,
  { w, h }: PixelImage,
  y0: number,
  y1: number,
): TitleWord[] | null {
  const height = y1 - y0 + 1;
  const isInked = Array.from({ length: w }, (_, x) => {
    let y = y0;
    while (y <= y1 && !isInk(x, y)) y++;
    return Number(y <= y1);
  });
  const words: Run[][] = [];
  let parts = 1;
  for (const glyph of runsOf(isInked, Boolean)) {
    const word = words[words.length - 1];
    const before = word?.[word.length - 1];
    const gap = before ? gapBetween(before, glyph, height) : 0;
    if (before && gap <= SPACE * height) word.push(glyph);
    else words.push([glyph]);
    parts += Number(gap > APART * height);
  }
  if (parts > PARTS) return null;
  const room = Math.ceil(0.12 * height);
  const readable = words.flatMap((word) => {
    const glued = readableParts(word, height);
    // A part shows nothing of the next one, or that would be read twice.
    const cuts = glued.slice(1).map(([first], i) => (endOf(glued[i]) + first[0]) >> 1);
    return glued.map((glyphs, i) => ({
      x0: cuts[i - 1] ?? Math.max(0, glyphs[0][0] - room),
      x1: cuts[i] ?? Math.min(w - 1, endOf(glyphs) + room),
      y0: Math.max(0, y0 - room),
      y1: Math.min(h - 1, y1 + room),
      isGlued: i > 0,
    }));
  });
  return readable.length > WORDS ? null : readable;
}

/** The paper between two glyphs, but for what a narrow one has around it. */
function gapBetween(before: Run, glyph: Run, height: number): number {
  const lacking = (run: Run) => Math.max(0, DIGIT * height - runLength(run)) / 2;
  return glyph[0] - before[1] - 1 - lacking(before) - lacking(glyph);
}

const endOf = (glyphs: readonly Run[]): number => glyphs[glyphs.length - 1][1];

/** Halves a word at its widest gaps until no part is longer than the text reader takes without squeezing it. */
function readableParts(word: readonly Run[], height: number): (readonly Run[])[] {
  const length = endOf(word) - word[0][0] + 1;
  if (length <= LONGEST * height || word.length < 4) return [word];
  const gapBefore = (i: number) => gapBetween(word[i - 1], word[i], height);
  let cut = word.length >> 1;
  for (let i = Math.ceil(word.length / 4); i <= 0.75 * word.length; i++)
    if (gapBefore(i) > gapBefore(cut)) cut = i;
  return [word.slice(0, cut), word.slice(cut)].flatMap((part) => readableParts(part, height));
}

/** Clears upright runs of ink that are longer than any print. */
function clearLongRuns(ink: Uint8Array, w: number, h: number, longest: number): void {
  for (let x = 0; x < w; x++) {
    let start = 0;
    for (let y = 0; y <= h; y++) {
      if (y < h && ink[y * w + x]) continue;
      if (y - start > longest) for (let at = start; at < y; at++) ink[at * w + x] = 0;
      start = y + 1;
    }
  }
}
