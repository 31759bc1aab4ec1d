import type { EngineContext } from '../core/context.ts';
import { getSessionsLite } from '../core/model-sessions.ts';
import type { DeclaredSize } from '../core/run-state.ts';
import type { PixelBox } from '../glyph/ink.ts';
import { luma709 } from '../image/luma.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import { type Axis, type AxisCells, other, type Span } from '../lattice/axis.ts';
import { measureBorders } from '../lattice/borders.ts';
import { geometryOf, gridOf } from '../lattice/geometry.ts';
import { upperMedian } from '../math/numeric.ts';
import { ppVocab, readBoxes } from './read.ts';

/** How much darker than the paper ink is. */
const DARKER = 50;
const LOWEST = 8;
/** A line with more words is a ruler or a row of cells. */
const WORDS = 12;
const LINES = 8;
/** Between words lies more than this share of a line's height. */
const SPACE = 0.26;
/** A grid further off than this isn't the one that the title means. */
const FURTHEST = 2.2;

/** Corrects which cells belong to the grid by the size in the chart's title; null when none is read or it agrees. */
export async function sizeByTitle(
  ctx: EngineContext,
  image: PixelImage,
  loc: GridGeometry,
): Promise<GridGeometry | null> {
  const title = await readTitle(ctx, image, loc);
  ctx.run.title = title;
  return title && sizedAs(image, loc, title);
}

/** The lattice with as many columns and rows as a title says, where they are printed; null when it has them. */
export function sizedAs(
  image: PixelImage,
  loc: GridGeometry,
  { cols, rows }: Pick<DeclaredSize, 'cols' | 'rows'>,
): GridGeometry | null {
  if (cols === loc.cols && rows === loc.rows) return null;
  const isFar = (a: number, b: number) => Math.max(a, b) > FURTHEST * Math.min(a, b);
  if (isFar(cols, loc.cols) || isFar(rows, loc.rows)) return null;
  const X = clearestSpan(image, loc, 'X', cols);
  const Y = clearestSpan(image, loc, 'Y', rows);
  return X && Y && geometryOf({ X, Y });
}

/** Reads the line above the grid that names its columns and rows. */
export async function readTitle(
  ctx: EngineContext,
  image: PixelImage,
  loc: GridGeometry,
): Promise<DeclaredSize | null> {
  const lines = linesOfWords(image, Math.min(image.h, Math.round(loc.originY + 2 * loc.pitchY)));
  if (!lines.length) return null;
  const models = await getSessionsLite(ctx);
  if (!models?.ppRec || !models.ppDict) return null;
  const vocab = ppVocab(models.ppDict);
  for (const words of lines) {
    const reads = await readBoxes(models.ppRec, vocab, image, words);
    const declared = declaredIn(reads.map((read) => (read.conf >= 0.5 ? read.text : '')).join(' '), loc);
    if (declared) return declared;
  }
  return null;
}

/** A small "×" is read as a point or a dash: then the numbers must be close to what was found. */
const NEAR = 3;

/** What a line of text says of a chart of about the size found; null when it names none. */
export function declaredIn(text: string, found: Pick<GridGeometry, 'cols' | 'rows'>): DeclaredSize | null {
  const clear = /(?<![\dA-Z])(\d{1,3}) ?[xX×*] ?(\d{1,3})(?!\d)/.exec(text);
  const size = clear ?? /(?<![\dA-Z])(\d{1,3}) ?[^\dA-Z\s] ?(\d{1,3})(?!\d)/.exec(text);
  // In a legend, every code has its "×" and a number.
  if (!size || (text.match(/[xX×] ?\d/g)?.length ?? 0) > 1) return null;
  const [cols, rows] = [Number(size[1]), Number(size[2])];
  const isNear = Math.max(Math.abs(cols - found.cols), Math.abs(rows - found.rows)) <= NEAR;
  if (!clear && !isNear) return null;
  const numberBefore = (word: string) => Number(new RegExp(`(\\d+) ?${word}`).exec(text)?.[1]) || null;
  const total = numberBefore('颗');
  // A size too small for the beads that the title counts lost a digit.
  const isPlausible = Math.min(cols, rows) >= 5 && Math.max(cols, rows) <= 240 && (total ?? 0) <= cols * rows;
  return isPlausible ? { cols, rows, colors: numberBefore('色'), total } : null;
}

/** Lines of print down to a row of the picture, the lowest first, each cut into words. */
function linesOfWords(image: PixelImage, end: number): PixelBox[][] {
  const { rgb, w } = image;
  const luma = new Uint8Array(w * end);
  for (let i = 0; i < luma.length; i++) luma[i] = luma709(rgb, i * 3);
  const isInk = darkerThanPaper(luma, w, end);

  const lines: PixelBox[][] = [];
  let bottom = -1;
  for (let y = end - 1; y >= -1 && lines.length < LINES; y--) {
    let ink = 0;
    for (let x = 0; y >= 0 && x < w; x += 2) ink += Number(isInk(x, y));
    if (ink >= Math.max(3, 0.002 * w)) {
      if (bottom < 0) bottom = y;
      continue;
    }
    if (bottom - y >= LOWEST && bottom - y < 0.1 * image.h) {
      const words = wordsBetween(isInk, w, y + 1, bottom);
      if (words.length <= WORDS) lines.push(words);
    }
    bottom = -1;
  }
  return lines;
}

/** Patches of a page in which print covers less than half of the paper, in pixels. */
const PATCH = { w: 64, h: 16 };

/**
 * Tells what is printed on paper. Its brightness is taken patch by patch, since light falls unevenly on photographs and
 * screenshots show more than the page; what is no darker than the next patch belongs to that one's ground.
 */
function darkerThanPaper(luma: Uint8Array, w: number, h: number): (x: number, y: number) => boolean {
  const columns = Math.ceil(w / PATCH.w);
  const grounds = Array.from({ length: Math.ceil(h / PATCH.h) }, (_, row) =>
    Array.from({ length: columns }, (_, column) => {
      const some: number[] = [];
      for (let y = row * PATCH.h; y < Math.min(h, (row + 1) * PATCH.h); y += 2) {
        for (let x = column * PATCH.w; x < Math.min(w, (column + 1) * PATCH.w); x += 3)
          some.push(luma[y * w + x]);
      }
      return upperMedian(some);
    }),
  );
  const darkest = grounds.map((row) =>
    row.map((ground, i) => Math.min(ground, row[i - 1] ?? 255, row[i + 1] ?? 255)),
  );
  return (x, y) => luma[y * w + x] < darkest[Math.floor(y / PATCH.h)][Math.floor(x / PATCH.w)] - DARKER;
}

function wordsBetween(
  isInk: (x: number, y: number) => boolean,
  w: number,
  y0: number,
  y1: number,
): PixelBox[] {
  const words: PixelBox[] = [];
  const height = y1 - y0 + 1;
  for (let x = 0; x < w; x++) {
    let y = y0;
    while (y <= y1 && !isInk(x, y)) y++;
    if (y > y1) continue;
    const word = words[words.length - 1];
    if (word && x - word.x1 <= SPACE * height) word.x1 = x;
    else words.push({ x0: x, x1: x, y0, y1 });
  }
  const room = Math.ceil(0.12 * height);
  return words.map((word) => ({
    x0: Math.max(0, word.x0 - room),
    x1: Math.min(w - 1, word.x1 + room),
    y0: Math.max(0, y0 - room),
    y1: y1 + room,
  }));
}

/** So many cells in a row whose borders are printed most clearly, inside the lattice or around it. */
function clearestSpan(image: PixelImage, loc: GridGeometry, axis: Axis, count: number): AxisCells | null {
  const lattice = gridOf(loc);
  const { origin, pitch, count: now } = lattice[axis];
  if (count === now) return lattice[axis];
  const size = axis === 'X' ? image.w : image.h;
  const more = Math.max(0, count - now);
  const field: Span = [
    Math.max(-more, Math.ceil(-origin / pitch - 0.2)),
    Math.min(now + more, Math.floor((size - origin) / pitch + 0.2)) - 1,
  ];
  const cells = field[1] - field[0] + 1;
  if (cells < count) return null;
  const wide = { pitch, origin: origin + field[0] * pitch, count: cells };
  const across = other(axis);
  const grid = { ...lattice, [axis]: wide };
  // The borders between the cells of a line, which end with the grid.
  const borders = measureBorders(image, grid, across);
  const clearness = Array.from({ length: cells }, (_, line) => {
    let sum = 0;
    for (let border = 0; border <= grid[across].count; border++)
      sum += Math.min(40, borders.at(border, line));
    return sum;
  });
  let best = 0;
  let most = -1;
  for (let first = 0; first + count <= cells; first++) {
    const sum = clearness.slice(first, first + count).reduce((a, b) => a + b, 0);
    if (sum > most) [best, most] = [first, sum];
  }
  return { pitch, origin: wide.origin + best * pitch, count };
}
