import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSession } from '../core/sessions.ts';
import { readDigitCells, rulerDigitCell } from '../glyph/digits.ts';
import { otsuLevel } from '../glyph/ink.ts';
import { luma709 } from '../image/luma.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';
import type { PixelImage } from '../image/types.ts';

/** A chart's size as its title declares it, and the rows of the picture in which the title stands. */
export interface TitleSize {
  cols: number;
  rows: number;
  colors: number;
  total: number;
  line: Rows;
  txt: string;
}

type Rows = [first: number, last: number];

interface Strip {
  grey: Float64Array;
  w: number;
  h: number;
}

interface TitleGlyph extends PixelBox {
  n: number;
}

/** Stands for everything in a title that is no digit. */
const MARK = '@';
const TOP_SHARE = 0.12;
const LINE_MIN = 6;
const STRIP_HEIGHT = 26;
const SURE = 0.85;
const LARGEST = 200;
const SMALLEST = 5;
/** At least so many of "色", "共" and "颗" stay whole. */
const WORDS = 2;

/**
 * Reads a title such as "[40x52/12色/共1986颗]" by its digits alone, in the given rows of the picture or near its top.
 * Null unless all four numbers are there and fit together.
 */
export async function titleMetaRead(
  ctx: EngineContext,
  model: ModelSession,
  image: PixelImage,
  [from, to]: Rows = [0, Math.round(TOP_SHARE * image.h)],
): Promise<TitleSize | null> {
  for (const line of textLines(image, from, to)) {
    const strip = shrink(greyOf(image, line));
    const ink = inkOf(strip);
    const glyphs = glyphsOf(ink, strip);
    // An opening bracket looks like a "1": the text is tried from each of them on, the last one first.
    for (let i = glyphs.length - 4; i >= 0; i--) {
      const { w, h } = boxSize(glyphs[i]);
      if (w / h > 0.45 || h < 0.6 * strip.h) continue;
      const text = await spell(model, ink, strip, glyphs.slice(i + 1));
      trace(ctx, 'TITLEMETA', () => `${line}: ${text}`);
      const size = text && understand(text);
      if (size) return { line, ...size };
    }
  }
  return null;
}

function textLines({ rgb, w }: PixelImage, from: number, to: number): Rows[] {
  const least = Math.max(4, 0.002 * w);
  const lines: Rows[] = [];
  let start = -1;
  for (let y = from; y <= to; y++) {
    let dark = 0;
    for (let x = 0; y < to && x < w; x += 2) {
      const i = (y * w + x) * 3;
      if (rgb[i] < 150 && rgb[i + 1] < 150 && rgb[i + 2] < 150) dark++;
    }
    if (dark >= least) start = start < 0 ? y : start;
    else {
      if (start >= 0 && y - start >= LINE_MIN) lines.push([start, y - 1]);
      start = -1;
    }
  }
  return lines;
}

function greyOf({ rgb, w }: PixelImage, [first, last]: Rows): Strip {
  const h = last - first + 1;
  const start = first * w;
  return { grey: Float64Array.from({ length: w * h }, (_, i) => luma709(rgb, (start + i) * 3)), w, h };
}

/** Large titles are averaged down while they are grey: strokes made of ink pixels would break. */
function shrink(strip: Strip): Strip {
  if (strip.h <= STRIP_HEIGHT) return strip;
  const factor = STRIP_HEIGHT / strip.h;
  const w = Math.max(1, Math.round(strip.w * factor));
  const grey = new Float64Array(w * STRIP_HEIGHT);
  for (let y = 0; y < STRIP_HEIGHT; y++) {
    const y1 = Math.min(strip.h, Math.ceil((y + 1) / factor));
    for (let x = 0; x < w; x++) {
      const x1 = Math.min(strip.w, Math.ceil((x + 1) / factor));
      let sum = 0;
      let count = 0;
      for (let sy = Math.floor(y / factor); sy < y1; sy++) {
        for (let sx = Math.floor(x / factor); sx < x1; sx++, count++) sum += strip.grey[sy * strip.w + sx];
      }
      grey[y * w + x] = count ? sum / count : 255;
    }
  }
  return { grey, w, h: STRIP_HEIGHT };
}

function inkOf({ grey }: Strip): Uint8Array {
  const levels = new Uint32Array(256);
  for (const value of grey) levels[Math.trunc(value)]++;
  const threshold = otsuLevel(levels);
  return Uint8Array.from(grey, (value) => Number(value <= threshold));
}

/** Ink in neighbouring columns: small titles leave no more than one empty column between two digits. */
function glyphsOf(ink: Uint8Array, strip: Strip): TitleGlyph[] {
  const groups: [number, number][] = [];
  for (let x = 0; x < strip.w; x++) {
    if (!measure(ink, strip, x, x).n) continue;
    const group = groups[groups.length - 1];
    if (group && x - group[1] <= 1) group[1] = x;
    else groups.push([x, x]);
  }
  return groups
    .map(([x0, x1]) => measure(ink, strip, x0, x1))
    .filter((glyph) => glyph.n >= 4 && boxSize(glyph).h >= 3);
}

function measure(ink: Uint8Array, { w, h }: Strip, x0: number, x1: number): TitleGlyph {
  const glyph = { x0, x1, y0: h, y1: -1, n: 0 };
  for (let y = 0; y < h; y++) {
    for (let x = x0; x <= x1; x++) {
      if (!ink[y * w + x]) continue;
      glyph.n++;
      glyph.y0 = Math.min(glyph.y0, y);
      glyph.y1 = y;
    }
  }
  return glyph;
}

/** A title's digits, with marks for what lies between its numbers; null with too few digits. */
async function spell(
  model: ModelSession,
  ink: Uint8Array,
  strip: Strip,
  region: readonly TitleGlyph[],
): Promise<string | null> {
  const glyphs = region.flatMap((glyph) => withoutSlash(ink, strip, glyph));
  const heights = glyphs.map((glyph) => boxSize(glyph).h).sort((a, b) => a - b);
  const kinds = glyphs.map((glyph) => kindOf(glyph, strip.h, heights[heights.length >> 1]));
  const digits = glyphs.filter((_, i) => kinds[i] === 'digit');
  // Rulers have numbers, but no words between them.
  if (digits.length < 4 || kinds.filter((kind) => kind === 'word').length < WORDS) return null;
  const read = await readDigitCells(
    model,
    digits.map((glyph) => rulerDigitCell(glyph, { ink, w: strip.w, h: strip.h })),
  );
  if (!read) return null;
  let at = 0;
  return kinds
    .map((kind) => {
      if (kind !== 'digit') return kind ? MARK : '';
      const { digit, sureness } = read[at++];
      return sureness >= SURE ? String(digit) : MARK;
    })
    .join('');
}

/** A digit that hangs together with a slash is cut from it; Chinese characters are wider. */
function withoutSlash(ink: Uint8Array, strip: Strip, glyph: TitleGlyph): TitleGlyph[] {
  const { w, h } = boxSize(glyph);
  if (w < 10 || w / h <= 0.85 || w / h > 0.95) return [glyph];
  let cut = glyph.x0 + 3;
  for (let x = cut + 1; x <= glyph.x1 - 3; x++) {
    if (measure(ink, strip, x, x).n < measure(ink, strip, cut, cut).n) cut = x;
  }
  return [measure(ink, strip, glyph.x0, cut - 1), measure(ink, strip, cut, glyph.x1)];
}

function kindOf(glyph: TitleGlyph, height: number, typical: number): 'digit' | 'mark' | 'word' | null {
  const { w, h } = boxSize(glyph);
  const shape = w / h;
  // A narrow "1" is as high as the other digits, brackets and slashes are higher.
  if (shape < 0.32 && Math.abs(h - typical) > 1) return h >= 0.55 * height ? 'mark' : null;
  // The "x" between columns and rows is lower than a digit.
  if (shape <= 0.85 && h >= 0.45 * height && w <= 1.3 * height) return h < 0.85 * typical ? 'mark' : 'digit';
  if (shape > 1.3) return null;
  if (h >= 0.6 * height) return 'word';
  return h >= 0.25 * height ? 'mark' : null;
}

/** The "x" between columns and rows may be broken, and slashes be lost. */
const NUMBERS = [
  /(\d{1,3})@{1,2}(\d{1,3})@{1,2}(\d{1,2})@+(\d{2,5})@*$/,
  /(\d{1,3})@{1,2}(\d{1,3})@{0,2}(\d{1,2})@+(\d{2,5})@*$/,
];

/** The four numbers in a title's symbols, in the way that fits together best; null when none does. */
export function understand(text: string): Omit<TitleSize, 'line'> | null {
  let best: Omit<TitleSize, 'line'> | null = null;
  for (const txt of withSlashes(text)) {
    const match = NUMBERS[0].exec(txt) ?? NUMBERS[1].exec(txt);
    if (!match) continue;
    const [cols, rows, colors, total] = match.slice(1).map(Number);
    if (Math.max(cols, rows) > LARGEST || Math.min(cols, rows) < SMALLEST) continue;
    // Even an outline has more beads than the chart has columns and rows.
    if (total > cols * rows || total < cols + rows) continue;
    const found = { txt, cols, rows, colors, total };
    if (total === cols * rows) return found;
    best ??= found;
  }
  return best;
}

/** A slash between digits is often read as "1" or "7": the text with each of the first four such digits, and without. */
function withSlashes(text: string): string[] {
  const isDigit = (i: number) => text[i] !== MARK;
  const doubtful = [...Array(text.length).keys()].filter(
    (i) => i > 0 && i < text.length - 1 && '17'.includes(text[i]) && isDigit(i - 1) && isDigit(i + 1),
  );
  const texts = [text];
  for (const i of doubtful.slice(0, 4)) {
    texts.push(...texts.map((known) => known.slice(0, i) + MARK + known.slice(i + 1)));
  }
  return texts;
}
