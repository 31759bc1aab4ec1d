import { type EngineContext, trace } from '../core/context.ts';
import { getSessionsLite } from '../core/model-sessions.ts';
import type { DeclaredSize } from '../core/run-state.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import { showsStripes, withoutStripes } from '../image/screen-stripes.ts';
import { softened } from '../image/soften.ts';
import type { PixelImage } from '../image/types.ts';
import { boundedShortSide, detectText, SHORT_SIDE } from './detect.ts';
import { charactersOf, readAtScales } from './read.ts';
import { placeOfTitle, type TitleWord, titleLines } from './title-lines.ts';

/** In lines lower than this the sign between two numbers is lost, unless they are enlarged smoothly before they are read. */
const SMALL = 24;
const ENLARGED = 3;
/** Rulers and rows of codes have more texts in a line. */
const TEXTS = 3;
/** A text's first and last characters may reach out of where it was found, in its heights. */
const ROOM = 0.5;

/** Reads the line above the grid that names its columns and rows, and notes how many beads it counts. */
export async function readTitle(
  ctx: EngineContext,
  image: PixelImage,
  loc: GridGeometry,
  isPhoto: boolean,
): Promise<DeclaredSize | null> {
  const models = await getSessionsLite(ctx);
  if (!models?.ppRec || !models.ppDict) return null;
  const { ppRec, ppDet } = models;
  const vocab = charactersOf(models.ppDict);
  const isScreen = isPhoto && showsStripes(image);
  const shown = isScreen ? aboveWithoutStripes(image, loc) : image;
  // To whoever looks for ink, a screen's own dots pass for print.
  const lines = isScreen && ppDet ? await textsAbove(ppDet, image, loc) : titleLines(image, loc, isPhoto);
  for (const words of lines) {
    const scale = words[0].y1 - words[0].y0 < SMALL ? ENLARGED : false;
    const reads = await readAtScales(ppRec, vocab, shown, words, [scale]);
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

/** Lines of text above a photographed screen's grid that may be its title, the lowest first, then those in its first rows. */
async function textsAbove(model: ModelSession, image: PixelImage, loc: GridGeometry): Promise<TitleWord[][]> {
  const { x0: left, x1, y1 } = placeOfTitle(image, loc, true);
  const shortSide = boundedShortSide(x1 - left, y1, SHORT_SIDE);
  const lines: TitleWord[][] = [];
  for (const text of await detectText(model, softened(image), [left, 0, x1, y1], shortSide)) {
    const room = Math.round(ROOM * (text.y1 - text.y0));
    const x0 = Math.max(0, left + text.x0 - room);
    const word = { ...text, x0, x1: Math.min(image.w - 1, left + text.x1 + room), isGlued: false };
    const middle = (text.y0 + text.y1) / 2;
    const line = lines.find(([first]) => first.y0 < middle && first.y1 > middle);
    if (line) line.push(word);
    else lines.push([word]);
  }
  const rank = ([{ y0, y1 }]: readonly TitleWord[]) => (y0 + y1 > 2 * loc.originY ? -1 : y1);
  return lines
    .filter((line) => line.length <= TEXTS)
    .sort((one, other) => rank(other) - rank(one))
    .map((line) => line.sort((one, other) => one.x0 - other.x0));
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

/** Letters that a blurred 1 beside another digit looks like. */
const LIKE_ONE = /(?<=\d)[lIt]|[lI](?=\d)/g;

/** What a line of text says of a chart of about the size found; null when it names none. */
export function declaredIn(line: string, found: Size): DeclaredSize | null {
  const text = line.replace(MEASURE, '').replace(LIKE_ONE, '1');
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
/** Rows have fewer digits: the last ones count colours. */
const TOO_LONG = 4;

/** All that the first numbers of a text may mean, but for a phone's clock: "91×7311色" lost a blank, "4596 8色" its "×". */
function sizesIn(line: string): PossibleSize[] {
  // A blurred "×" may look like any other sign, yet only titles count colours and beads.
  const counts = /\d ?[色颗]/.test(line);
  const text = counts && !/\d ?[xX×*]/.test(line) ? line.replace(/(?<=\d)[^\dA-Z\s](?=\d)/, '×') : line;
  const match =
    /(?<![\dA-Z])(\d{1,3}) ?([xX×*])[xX×]? ?(\d{1,6})( ?色)?/.exec(text) ??
    /(?<![\dA-Z])(\d{1,3}) ?([^\dA-Z\s:]) ?(\d{1,3})(?!\d)/.exec(text);
  if (match) {
    const [, cols, sign, digits, isGlued] = match;
    const isClear = /[xX×*]/.test(sign) || counts;
    // So may the lines between a ruler's numbers.
    if (!isClear && (text.match(/\d+/g)?.length ?? 0) >= RULER) return [];
    if (!isGlued && digits.length < TOO_LONG)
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
  if (glued) return splits(glued[1]).map(([cols, rows]) => ({ cols, rows, isClear: false }));
  const all = /^[^\dA-Z]*(\d{5,6}) ?色/.exec(text);
  return splits(all?.[1] ?? '').flatMap(([cols, rest]) =>
    splits(String(rest)).map(([rows, colors]) => ({ cols, rows, colors, isClear: false })),
  );
}

/** The pairs of numbers that digits may be. */
const splits = (digits: string): [number, number][] =>
  Array.from(
    { length: Math.max(0, digits.length - 1) },
    (_, i) => [digits.slice(0, i + 1), digits.slice(i + 1)] as const,
  )
    .filter(([, second]) => !second.startsWith('0'))
    .map(([first, second]) => [Number(first), Number(second)]);

/** The slash between rows and colours may be read as a "1", and so may a bracket before the columns. */
const withoutSign = (colors: number): number => Number(/^1(.+)/.exec(String(colors))?.[1] ?? 0);
