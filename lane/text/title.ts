import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSessions, OcrRead } from '../core/sessions.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { PixelBox } from '../image/pixel-box.ts';
import type { PixelImage } from '../image/types.ts';
import { boundedTextBoxes, type NativeDetector, type Region } from './detect.ts';
import { type BatchSessions, ppRecBatch } from './read.ts';

/** What a chart's title says of it: "[40x52/12色/共1986颗]". */
export interface TitleSpec {
  cols: number | null;
  rows: number | null;
  colors: number | null;
  /** The number of beads. */
  total: number;
}

/** Texts as a phone's system finds and reads them: their boxes, what they say and how sure that is. */
export type NativeVision = (
  region: Region,
  scale: number,
) => Promise<readonly (readonly [number, number, number, number, string, number])[] | null>;

export interface TitleReaders {
  nativeRecBatch?: (boxes: readonly PixelBox[]) => Promise<OcrRead[]>;
  nativeVisionFn?: NativeVision;
  nativeDet?: NativeDetector;
  /** The chart's lattice, in and beside which no title stands. */
  grid?: GridGeometry;
}

const TOP_SHARE = 0.08;
const LOWEST = 24;
const SURE = 0.5;

interface Piece {
  x: number;
  text: string;
  conf: number;
}

/** What the text at the top of a picture declares; null unless it names the number of beads. */
export async function readDeclaration(
  ctx: EngineContext,
  sessions: BatchSessions & Pick<ModelSessions, 'ppDet'>,
  image: PixelImage,
  vocab: readonly string[],
  readers: TitleReaders = {},
): Promise<TitleSpec | null> {
  // A chart without a title must not show the last one's.
  ctx.host.globals.__TITLE_TXT = '';
  const { w, h } = image;
  const depth = Math.min(h, Math.round(TOP_SHARE * h));
  if (depth < LOWEST) return null;
  for (const top of bandsOf(depth, readers.grid)) {
    const band: Region = [0, top, w, top + depth];
    const text =
      (await readBySystem(ctx, band, readers)) ||
      (await readByModels(ctx, sessions, vocab, image, band, readers));
    if (text === null) continue;
    ctx.host.globals.__TITLE_TXT = text;
    const declared = specOf(text);
    trace(ctx, 'TITLESPEC', () => `${text.slice(0, 80)} ${JSON.stringify(declared)}`);
    if (declared) return declared;
  }
  return null;
}

/** Titles stand at the top of a picture, or right above the grid when a screen's bars are there. */
function bandsOf(depth: number, grid: GridGeometry | undefined): number[] {
  const aboveGrid = grid ? Math.round(grid.originY) - depth : 0;
  return aboveGrid > 0 ? [0, aboveGrid] : [0];
}

const joined = (pieces: readonly Piece[]): string =>
  pieces
    .map((piece) => ({ ...piece, text: piece.text.trim() }))
    .filter(({ text, conf }) => text && conf >= SURE)
    .sort((a, b) => a.x - b.x)
    .map(({ text }) => text)
    .join(' ');

async function readBySystem(
  { setting }: EngineContext,
  band: Region,
  { nativeVisionFn }: TitleReaders,
): Promise<string | null> {
  if (!nativeVisionFn || !setting('TITLE_VISION')) return null;
  const pieces = await nativeVisionFn(band, 3).catch(() => null);
  return pieces && joined(pieces.map(([x, , , , text, conf]) => ({ x, text, conf: conf ?? 0 })));
}

async function readByModels(
  ctx: EngineContext,
  sessions: BatchSessions & Pick<ModelSessions, 'ppDet'>,
  vocab: readonly string[],
  image: PixelImage,
  [, y0, , y1]: Region,
  { nativeRecBatch, nativeDet, grid }: TitleReaders,
): Promise<string | null> {
  if (!sessions.ppDet) return null;
  const texts = await boundedTextBoxes(sessions.ppDet, image, [y0, y1], nativeDet);
  const found = texts.map((box) => ({ ...box, y0: box.y0 + y0, y1: box.y1 + y0 }));
  const boxes = grid ? found.filter((box) => !isOfGrid(box, grid)) : found;
  if (!boxes.length) return null;
  const reads = nativeRecBatch
    ? await nativeRecBatch(boxes)
    : await ppRecBatch(ctx, sessions, vocab, image, boxes, { atOnce: 128 });
  return joined(boxes.map(({ x0 }, i) => ({ x: x0, text: reads[i]?.text ?? '', conf: reads[i]?.conf ?? 0 })));
}

/** Whether a text stands in a cell, or is a number of the ruler above them. */
function isOfGrid({ x0, x1, y0, y1 }: PixelBox, { originY, pitchX, pitchY }: GridGeometry): boolean {
  const middle = (y0 + y1) / 2;
  return middle > originY || (middle > originY - 1.1 * pitchY && x1 - x0 < 1.6 * pitchX);
}

/** The numbers in a title's text. A line that counts no beads is a date or a slogan. */
export function specOf(text: string): TitleSpec | null {
  const total = Number(/(\d{2,6})\s*颗/.exec(text)?.[1]);
  if (!total) return null;
  const glued = /(\d{1,3})\s*[xX×]\s*(\d{3,5})\s*色/.exec(text);
  if (glued) return withoutBlank(Number(glued[1]), glued[2], total);
  const size = /(\d{1,3})\s*[xX×]\s*(\d{1,3})/.exec(text);
  const colors = /(\d{1,2})\s*色/.exec(text);
  const [cols, rows] = size ? [Number(size[1]), Number(size[2])] : [null, null];
  const spec = { cols, rows, colors: colors && Number(colors[1]), total };
  return cols === null || rows === null || isPlausible(cols, rows, total) ? spec : null;
}

const isPlausible = (cols: number, rows: number, total: number): boolean =>
  Math.min(cols, rows) >= 6 && Math.max(cols, rows) <= 240 && total <= cols * rows;

/** Text readers lose narrow blanks: in "29×328色" rows and colours are told apart where only one way is possible. */
function withoutBlank(cols: number, digits: string, total: number): TitleSpec | null {
  const ways = [1, 2].flatMap((length) => {
    const [rows, colors] = [Number(digits.slice(0, -length)), digits.slice(-length)];
    return isPlausible(cols, rows, total) && !colors.startsWith('0')
      ? [{ cols, rows, colors: Number(colors), total }]
      : [];
  });
  return ways.length === 1 ? ways[0] : null;
}
