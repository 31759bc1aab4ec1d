import { type EngineContext, trace } from '../core/context.ts';
import { getSessionsLite } from '../core/model-sessions.ts';
import type { DeclaredSize } from '../core/run-state.ts';
import { showsStripes, withoutStripes } from '../image/screen-stripes.ts';
import { softened } from '../image/soften.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';
import { ppRecVariants, ppVocab } from './read.ts';
import { titleLines } from './title-lines.ts';

/** In lines lower than this the sign between two numbers is lost, unless they are enlarged smoothly before they are read. */
const SMALL = 24;
const ENLARGED = 3;

/** Reads the line above the grid that names its columns and rows, and notes how many beads it counts. */
export async function readTitle(
  ctx: EngineContext,
  image: PixelImage,
  loc: GridGeometry,
  isPhoto: boolean,
): Promise<DeclaredSize | null> {
  const models = await getSessionsLite(ctx);
  if (!models?.ppRec || !models.ppDict) return null;
  const vocab = ppVocab(models.ppDict);
  const isScreen = isPhoto && showsStripes(image);
  const shown = isScreen ? aboveWithoutStripes(image, loc) : image;
  for (const words of linesAbove(image, loc, isPhoto, isScreen)) {
    const scale = words[0].y1 - words[0].y0 < SMALL ? ENLARGED : false;
    const reads = await ppRecVariants(models.ppRec, vocab, shown.rgb, shown.w, words, [scale]);
    const text = reads
      .map((read, i) => (words[i].isGlued ? '' : ' ') + (read.conf >= 0.5 ? read.text : ''))
      .join('');
    trace(ctx, 'TITLE', () => text);
    ctx.run.titleBeads ??= beadsIn(text);
    const declared = declaredIn(text, loc);
    if (declared) return declared;
  }
  return null;
}

/** A screen's own dots pass for print, yet thin print is lost without them. */
function* linesAbove(image: PixelImage, loc: GridGeometry, isPhoto: boolean, isScreen: boolean) {
  if (isScreen) yield* titleLines(softened(image), loc, isPhoto);
  yield* titleLines(image, loc, isPhoto);
}

/** What a photographed screen shows above the grid, without the coloured stripes that pass for print. */
function aboveWithoutStripes({ rgb, w, h }: PixelImage, { originY, pitchY }: GridGeometry): PixelImage {
  const end = Math.min(h, Math.round(originY + 2 * pitchY));
  return withoutStripes({ rgb: rgb.subarray(0, 3 * w * end), w, h: end });
}

/** Signs and blanks of small print are lost: then the numbers must be close to what was found. */
const NEAR = 3;
/** A size so many times as large or small is none, but a key's code and quantity. */
const FURTHEST = 2.2;

type Size = Pick<GridGeometry, 'cols' | 'rows'>;

const numberBefore = (text: string, word: string): number | null =>
  Number(new RegExp(`(\\d+) ?${word}`).exec(text)?.[1]) || null;

/** A key names a number for each of its codes, a title one for all. */
const isRepeated = (text: string, number: RegExp): boolean => (text.match(number)?.length ?? 0) > 1;

const BEADS = /\d ?颗/g;

const beadsIn = (text: string): number | null => (isRepeated(text, BEADS) ? null : numberBefore(text, '颗'));

/** How large the finished piece gets, "(3.9 x 3.9 cm)": no number of cells. */
const MEASURE = /\d+([.,]\d+)? ?([cm]m|厘米|毫米)? ?[xX×*] ?\d+([.,]\d+)? ?([cm]m|厘米|毫米|inch)/gi;

/** What a line of text says of a chart of about the size found; null when it names none. */
export function declaredIn(line: string, found: Size): DeclaredSize | null {
  const text = line.replace(MEASURE, '');
  if (isRepeated(text, /[xX×] ?\d/g) || isRepeated(text, BEADS)) return null;
  const total = beadsIn(text);
  const distance = ({ cols, rows }: Size) =>
    Math.max(Math.abs(cols - found.cols), Math.abs(rows - found.rows));
  const isFar = (a: number, b: number) => Math.max(a, b) > FURTHEST * Math.min(a, b);
  const isOther = ({ cols, rows }: Size) => isFar(cols, found.cols) || isFar(rows, found.rows);
  const [best] = sizesIn(text)
    .filter(({ cols, rows, isClear }) => {
      // A size too small for the beads that the title counts lost a digit.
      const isPlausible =
        Math.min(cols, rows) >= 5 && Math.max(cols, rows) <= 240 && (total ?? 0) <= cols * rows;
      return isPlausible && (isClear ? !isOther({ cols, rows }) : distance({ cols, rows }) <= NEAR);
    })
    .sort((a, b) => Number(b.isClear) - Number(a.isClear) || distance(a) - distance(b));
  return best
    ? { cols: best.cols, rows: best.rows, colors: best.colors ?? numberBefore(text, '色'), total }
    : null;
}

interface PossibleSize extends Size {
  /** Told apart from the rows that it is glued to. */
  colors?: number;
  isClear: boolean;
}

/** Numbers in one line that no title has. */
const RULER = 6;

/** All that the first numbers of a text may mean, but for a phone's clock: "91×7311色" lost a blank, "4596 8色" its "×". */
function sizesIn(text: string): PossibleSize[] {
  const match =
    /(?<![\dA-Z])(\d{1,3}) ?([xX×*])[xX×]? ?(\d{1,6})( ?色)?/.exec(text) ??
    /(?<![\dA-Z])(\d{1,3}) ?([^\dA-Z\s:]) ?(\d{1,3})(?!\d)/.exec(text);
  if (match) {
    const [, cols, sign, digits, isGlued] = match;
    // A blurred "×" may look like any other sign, yet only titles count colours and beads.
    const isClear = /[xX×*]/.test(sign) || /\d ?[色颗]/.test(text);
    // So may the lines between a ruler's numbers.
    if (!isClear && (text.match(/\d+/g)?.length ?? 0) >= RULER) return [];
    if (!isGlued)
      return [Number(cols), withoutSign(Number(cols))]
        .filter(Boolean)
        .map((width) => ({ cols: width, rows: Number(digits), isClear }));
    return splits(digits)
      .flatMap(([rows, colors]) => [colors, withoutSign(colors)].map((few) => ({ rows, colors: few })))
      .filter(({ colors }) => colors > 0 && colors < 100)
      .map(({ rows, colors }) => ({ cols: Number(cols), rows, colors, isClear }));
  }
  // Rulers and codes run together, too, but a ruler's first number stands alone, and codes have letters.
  const glued = /^[^\dA-Z]*(\d{3,6})(?![\d颗色年.-]| 颗)[^A-Z]*$/.exec(text);
  return glued ? splits(glued[1]).map(([cols, rows]) => ({ cols, rows, isClear: false })) : [];
}

/** The pairs of numbers that digits may be. */
const splits = (digits: string): [number, number][] =>
  Array.from({ length: digits.length - 1 }, (_, i) => [digits.slice(0, i + 1), digits.slice(i + 1)] as const)
    .filter(([, second]) => !second.startsWith('0'))
    .map(([first, second]) => [Number(first), Number(second)]);

/** The slash between rows and colours may be read as a "1", and so may a bracket before the columns. */
const withoutSign = (colors: number): number => Number(/^1(.+)/.exec(String(colors))?.[1] ?? 0);
