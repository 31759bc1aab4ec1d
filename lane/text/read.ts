import type { EngineContext } from '../core/context.ts';
import type { FloatTensor, ModelSession, ModelSessions, OcrRead } from '../core/sessions.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';
import type { PixelImage } from '../image/types.ts';

const ROWS = 48;
const COLUMNS = 320;
/** Fewer columns take less time, but with too few after its end a text loses its last character. */
const FEWEST_COLUMNS = 160;

/** How much a crop is enlarged before it is read: true is twice, false not at all. */
export type Scale = boolean | number;

/** The pixels that texts are cut from. */
type Raster = Pick<PixelImage, 'rgb' | 'w'>;

/** One reading of one box, perhaps in another picture than the reader's. */
export interface ReadJob {
  box: PixelBox;
  scale: Scale;
  from?: Raster;
}

/** A phone's own reader of boxes in the working picture; `scales` enlarges each box by a factor of its own. */
export type NativeReader = (
  boxes: readonly PixelBox[],
  handle?: string,
  bilinear2x?: boolean,
  batchSize?: number,
  textWidth?: number,
  scales?: readonly number[],
) => Promise<OcrRead[]>;

const vocabularies = new WeakMap<readonly string[], readonly string[]>();

/** What each class of the text model stands for: nothing, the dictionary's entries, and a space. */
export function charactersOf(ppDict: readonly string[]): readonly string[] {
  const known = vocabularies.get(ppDict) ?? ['', ...ppDict, ' '];
  vocabularies.set(ppDict, known);
  return known;
}

/** Spells one crop's T steps of C probabilities: what goes on over several steps is one character. */
export function spellSteps(vocab: readonly string[], data: Float32Array, T: number, C: number): OcrRead {
  let text = '';
  let sum = 0;
  let count = 0;
  let last = -1;
  for (let step = 0; step < T; step++) {
    const start = step * C;
    let best = 0;
    if (data[start] < 0.5) {
      for (let c = 1; c < C && data[start + best] < 0.5; c++)
        if (data[start + c] > data[start + best]) best = c;
    }
    if (best && best !== last) {
      text += vocab[best] ?? '';
      sum += data[start + best];
      count++;
    }
    last = best;
  }
  return { text, conf: count ? sum / count : 0 };
}

export interface Crop {
  from: Raster;
  box: PixelBox;
}

/** A crop as it is read: in its picture, or enlarged in one of its own. */
export function enlargedCrop(image: Raster, box: PixelBox, scale: Scale): Crop {
  const factor = scale === true ? 2 : Number(scale);
  if (!(factor >= 2)) return { from: image, box };
  const { rgb, w } = image;
  const { w: width, h: height } = boxSize(box);
  const columns = width * factor;
  const enlarged = new Uint8Array(columns * height * factor * 3);
  for (let y = 0; y < height * factor; y++) {
    const y0 = Math.floor(y / factor);
    const dy = y / factor - y0;
    const rows = [y0, Math.min(height - 1, y0 + 1)].map((row) => (box.y0 + row) * w);
    for (let x = 0; x < columns; x++) {
      const x0 = Math.floor(x / factor);
      const dx = x / factor - x0;
      const [left, right] = [box.x0 + x0, box.x0 + Math.min(width - 1, x0 + 1)];
      for (let channel = 0; channel < 3; channel++) {
        const [above, below] = rows.map(
          (row) => rgb[(row + left) * 3 + channel] * (1 - dx) + rgb[(row + right) * 3 + channel] * dx,
        );
        enlarged[(y * columns + x) * 3 + channel] = Math.round(above * (1 - dy) + below * dy);
      }
    }
  }
  return {
    from: { rgb: enlarged, w: columns },
    box: { x0: 0, y0: 0, x1: columns - 1, y1: height * factor - 1 },
  };
}

/** Columns that a crop takes once it is 48 rows high. */
export const textWidth = ({ x0, x1, y0, y1 }: PixelBox): number =>
  Math.max(8, Math.round((ROWS * (x1 - x0 + 1)) / (y1 - y0 + 1)));

/** Writes a crop as the text model takes it; longer texts than it has `room` for are squeezed. */
export function fillTextInput(
  { from: { rgb, w }, box }: Crop,
  out: Float32Array,
  offset: number,
  room = COLUMNS,
): void {
  const columns = Math.min(room, textWidth(box));
  const { w: width, h: height } = boxSize(box);
  for (let y = 0; y < ROWS; y++) {
    const row = (box.y0 + Math.floor(((y + 0.5) * height) / ROWS)) * w;
    for (let x = 0; x < columns; x++) {
      const from = (row + box.x0 + Math.floor(((x + 0.5) * width) / columns)) * 3;
      const to = offset + y * room + x;
      for (let channel = 0; channel < 3; channel++) {
        out[to + channel * ROWS * room] = rgb[from + channel] / 127.5 - 1;
      }
    }
  }
}

export const textInput = (crop: Crop): FloatTensor => blocksOf([crop]);

function blocksOf(crops: readonly Crop[], columns = COLUMNS): FloatTensor {
  const block = 3 * ROWS * columns;
  const data = new Float32Array(crops.length * block);
  for (const [i, crop] of crops.entries()) fillTextInput(crop, data, i * block, columns);
  return { data, dims: [crops.length, 3, ROWS, columns] };
}

/** As many columns as the longest text needs; a phone's own decoder takes whole blocks only. */
function columnsFor(model: ModelSession, crops: readonly Crop[]): number {
  if (model.runCtc || model.runCtcBatch) return COLUMNS;
  const longest = Math.max(...crops.map(({ box }) => textWidth(box)));
  return Math.min(COLUMNS, Math.max(FEWEST_COLUMNS, Math.ceil(longest / 32) * 32));
}

/** Reads blocks by the model's own decoder where it has one. */
async function readBlocks(
  model: ModelSession,
  vocab: readonly string[],
  crops: readonly Crop[],
): Promise<OcrRead[]> {
  const x = blocksOf(crops, columnsFor(model, crops));
  const native = await model.runCtcBatch?.(x);
  if (model.runCtcBatch && native?.length !== crops.length) {
    throw new Error('PP rec batch ctc result count mismatch');
  }
  if (native) return native;
  const [{ data, dims }] = Object.values(await model.run({ x }));
  const [count, steps, classes] = dims;
  if (count !== crops.length) throw new Error('PP rec batch dimension mismatch');
  const size = steps * classes;
  return crops.map((_, i) => spellSteps(vocab, data.subarray(i * size, (i + 1) * size), steps, classes));
}

/** Reads one box. */
export async function ppRecBox(
  ppRec: ModelSession,
  vocab: readonly string[],
  image: Raster,
  box: PixelBox,
  scale: Scale = false,
): Promise<OcrRead> {
  const crop = enlargedCrop(image, box, scale);
  if (ppRec.runCtc) return ppRec.runCtc(blocksOf([crop]));
  const [read] = await readBlocks(ppRec, vocab, [crop]);
  return read;
}

/** The second text reader, which reads many crops at once; opened by the first batch. */
async function batchReader(ctx: EngineContext, sessions: BatchSessions): Promise<ModelSession | null> {
  if (!sessions.ppRecNo && sessions.ppRecPath) {
    const options = { graphOptimizationLevel: 'extended', intraOpNumThreads: 4 } as const;
    sessions.ppRecNo = await ctx.host.openModel(sessions.ppRecPath, options).catch((error): 'fail' => {
      if (ctx.setting('HF_DBG')) ctx.host.log(`[PP_BATCH] 独立会话创建失败 ${error?.message ?? error}`);
      return 'fail';
    });
  }
  return sessions.ppRecNo === 'fail' ? null : sessions.ppRecNo;
}

export type BatchSessions = Pick<ModelSessions, 'ppRec' | 'ppRecPath' | 'ppRecNo'>;
/** All that finds and reads printed text. */
export type TextSessions = BatchSessions & Pick<ModelSessions, 'ppDet' | 'ppDict'>;

const LARGEST_BATCH = 128;
const LARGEST_NATIVE_BATCH = 48;

interface BatchOptions {
  scale?: Scale;
  /** How many boxes are read together. */
  atOnce?: number;
  nativeRead?: NativeReader | undefined;
}

/** Reads many boxes, in chunks; one answer per box, in their order. */
export async function ppRecBatch(
  ctx: EngineContext,
  sessions: BatchSessions,
  vocab: readonly string[],
  image: Raster,
  boxes: readonly PixelBox[],
  { scale = false, atOnce = 8, nativeRead }: BatchOptions = {},
): Promise<OcrRead[]> {
  if (!boxes.length) return [];
  const batched = await batchReader(ctx, sessions);
  const model = batched ?? sessions.ppRec;
  if (!model) throw new Error('no text model');
  const reads: OcrRead[] = [];
  if (!batched || boxes.length === 1) {
    for (const box of boxes) reads.push(await ppRecBox(model, vocab, image, box, scale));
    return reads;
  }
  const size = Math.max(1, Math.min(LARGEST_BATCH, atOnce));
  const chunks = Array.from({ length: Math.ceil(boxes.length / size) }, (_, i) =>
    boxes.slice(i * size, (i + 1) * size),
  );
  if (!scale && nativeRead && model.handle && Math.min(size, boxes.length) <= LARGEST_NATIVE_BATCH) {
    const native = await readNatively(nativeRead, model.handle, chunks).catch(() => null);
    if (native) return native;
  }
  for (const chunk of chunks) {
    const crops = chunk.map((box) => enlargedCrop(image, box, scale));
    reads.push(...(await readBlocks(model, vocab, crops)));
  }
  return reads;
}

async function readNatively(read: NativeReader, handle: string, chunks: readonly PixelBox[][]) {
  const reads: OcrRead[] = [];
  for (const chunk of chunks) {
    const part = await read(chunk, handle, false, chunk.length);
    if (part.length !== chunk.length) throw new Error('Native legend OCR result count mismatch');
    reads.push(...part);
  }
  return reads;
}

/** Every box at every scale, box by box. */
export const jobsFor = (boxes: readonly PixelBox[], scales: readonly Scale[]): ReadJob[] =>
  boxes.flatMap((box) => scales.map((scale) => ({ box, scale })));

const JOBS_AT_ONCE = 32;

/** Reads jobs together, or one by one where that fails. */
export async function readJobs(
  ppRec: ModelSession,
  vocab: readonly string[],
  image: Raster,
  jobs: readonly ReadJob[],
): Promise<OcrRead[]> {
  if (jobs.length >= 2) {
    try {
      const reads: OcrRead[] = [];
      for (let start = 0; start < jobs.length; start += JOBS_AT_ONCE) {
        const crops = jobs
          .slice(start, start + JOBS_AT_ONCE)
          .map(({ from = image, box, scale }) => enlargedCrop(from, box, scale));
        reads.push(...(await readBlocks(ppRec, vocab, crops)));
      }
      return reads;
    } catch {
      // Whatever a phone's runtime lacks, single crops can still be read.
    }
  }
  const reads: OcrRead[] = [];
  for (const { from = image, box, scale } of jobs) reads.push(await ppRecBox(ppRec, vocab, from, box, scale));
  return reads;
}

export const readAtScales = (
  ppRec: ModelSession,
  vocab: readonly string[],
  image: Raster,
  boxes: readonly PixelBox[],
  scales: readonly Scale[],
): Promise<OcrRead[]> => readJobs(ppRec, vocab, image, jobsFor(boxes, scales));
