import type { EngineContext } from '../core/context.ts';
import type { FloatTensor, ModelSession, ModelSessions, OcrRead } from '../core/sessions.ts';
import type { PixelBox } from '../image/pixel-box.ts';

const ROWS = 48;
const COLUMNS = 320;
/** Fewer columns take less time, but with too few after its end a text loses its last character. */
const FEWEST_COLUMNS = 160;

/** How much a crop is enlarged before it is read: true is twice, false not at all. */
export type Scale = boolean | number;

/** One reading of one box, perhaps in another picture than the reader's. */
export interface ReadJob {
  box: PixelBox;
  scale: Scale;
  raster?: Uint8Array;
  width?: number;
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
export function ppVocab(ppDict: readonly string[]): readonly string[] {
  const known = vocabularies.get(ppDict) ?? ['', ...ppDict, ' '];
  vocabularies.set(ppDict, known);
  return known;
}

/** Spells one crop's T steps of C probabilities: what goes on over several steps is one character. */
export function ppCtcDecode(vocab: readonly string[], data: Float32Array, T: number, C: number): OcrRead {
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
  src: Uint8Array;
  sw: number;
  box: PixelBox;
}

/** A crop as it is read: in its picture, or enlarged in one of its own. */
export function ppRecBoxInput(rgb: Uint8Array, w: number, bx: PixelBox, pre2x: Scale): Crop {
  const factor = pre2x === true ? 2 : Number(pre2x);
  if (!(factor >= 2)) return { src: rgb, sw: w, box: bx };
  const width = bx.x1 - bx.x0 + 1;
  const height = bx.y1 - bx.y0 + 1;
  const sw = width * factor;
  const src = new Uint8Array(sw * height * factor * 3);
  for (let y = 0; y < height * factor; y++) {
    const y0 = Math.floor(y / factor);
    const dy = y / factor - y0;
    const rows = [y0, Math.min(height - 1, y0 + 1)].map((row) => (bx.y0 + row) * w);
    for (let x = 0; x < sw; x++) {
      const x0 = Math.floor(x / factor);
      const dx = x / factor - x0;
      const [left, right] = [bx.x0 + x0, bx.x0 + Math.min(width - 1, x0 + 1)];
      for (let channel = 0; channel < 3; channel++) {
        const [above, below] = rows.map(
          (row) => rgb[(row + left) * 3 + channel] * (1 - dx) + rgb[(row + right) * 3 + channel] * dx,
        );
        src[(y * sw + x) * 3 + channel] = Math.round(above * (1 - dy) + below * dy);
      }
    }
  }
  return { src, sw, box: { x0: 0, y0: 0, x1: sw - 1, y1: height * factor - 1 } };
}

/** Columns that a crop takes once it is 48 rows high. */
export const textWidth = ({ x0, x1, y0, y1 }: PixelBox): number =>
  Math.max(8, Math.round((ROWS * (x1 - x0 + 1)) / (y1 - y0 + 1)));

/** Writes a crop as the text model takes it; longer texts than it has `room` for are squeezed. */
export function ppRecPreData(
  src: Uint8Array,
  sw: number,
  box: PixelBox,
  out: Float32Array,
  offset: number,
  room = COLUMNS,
): void {
  const columns = Math.min(room, textWidth(box));
  const width = box.x1 - box.x0 + 1;
  const height = box.y1 - box.y0 + 1;
  for (let y = 0; y < ROWS; y++) {
    const row = (box.y0 + Math.floor(((y + 0.5) * height) / ROWS)) * sw;
    for (let x = 0; x < columns; x++) {
      const from = (row + box.x0 + Math.floor(((x + 0.5) * width) / columns)) * 3;
      const to = offset + y * room + x;
      for (let channel = 0; channel < 3; channel++) {
        out[to + channel * ROWS * room] = src[from + channel] / 127.5 - 1;
      }
    }
  }
}

export function ppRecPre(rgb: Uint8Array, w: number, box: PixelBox): FloatTensor {
  return blocksOf([{ src: rgb, sw: w, box }]);
}

function blocksOf(crops: readonly Crop[], columns = COLUMNS): FloatTensor {
  const block = 3 * ROWS * columns;
  const data = new Float32Array(crops.length * block);
  for (const [i, { src, sw, box }] of crops.entries()) ppRecPreData(src, sw, box, data, i * block, columns);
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
  return crops.map((_, i) => ppCtcDecode(vocab, data.subarray(i * size, (i + 1) * size), steps, classes));
}

/** Reads one box. */
export async function ppRecBox(
  ppRec: ModelSession,
  vocab: readonly string[],
  rgb: Uint8Array,
  w: number,
  bx: PixelBox,
  pre2x: Scale = false,
): Promise<OcrRead> {
  const crop = ppRecBoxInput(rgb, w, bx, pre2x);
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

/** Reads many boxes, in chunks; one answer per box, in their order. */
export async function ppRecBatch(
  ctx: EngineContext,
  sessions: BatchSessions,
  vocab: readonly string[],
  rgb: Uint8Array,
  w: number,
  boxes: readonly PixelBox[],
  pre2x: Scale = false,
  chunkSize = 8,
  nativeRead?: NativeReader,
): Promise<OcrRead[]> {
  if (!boxes.length) return [];
  const batched = await batchReader(ctx, sessions);
  const model = batched ?? sessions.ppRec;
  if (!model) throw new Error('no text model');
  const reads: OcrRead[] = [];
  if (!batched || boxes.length === 1) {
    for (const box of boxes) reads.push(await ppRecBox(model, vocab, rgb, w, box, pre2x));
    return reads;
  }
  const size = Math.max(1, Math.min(LARGEST_BATCH, chunkSize));
  const chunks = Array.from({ length: Math.ceil(boxes.length / size) }, (_, i) =>
    boxes.slice(i * size, (i + 1) * size),
  );
  if (!pre2x && nativeRead && model.handle && Math.min(size, boxes.length) <= LARGEST_NATIVE_BATCH) {
    const native = await readNatively(nativeRead, model.handle, chunks).catch(() => null);
    if (native) return native;
  }
  for (const chunk of chunks) {
    const crops = chunk.map((box) => ppRecBoxInput(rgb, w, box, pre2x));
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
export const ppRecJobsFor = (boxes: readonly PixelBox[], scales: readonly Scale[]): ReadJob[] =>
  boxes.flatMap((box) => scales.map((scale) => ({ box, scale })));

const JOBS_AT_ONCE = 32;

/** Reads jobs together, or one by one where that fails or isn't wanted. */
export async function ppRecJobs(
  ppRec: ModelSession,
  vocab: readonly string[],
  rgb: Uint8Array,
  w: number,
  variants: readonly ReadJob[],
  allowBatch = true,
): Promise<OcrRead[]> {
  const source = ({ raster = rgb, width = w }: ReadJob) => [raster, width] as const;
  if (allowBatch && variants.length >= 2) {
    try {
      const reads: OcrRead[] = [];
      for (let start = 0; start < variants.length; start += JOBS_AT_ONCE) {
        const crops = variants
          .slice(start, start + JOBS_AT_ONCE)
          .map((job) => ppRecBoxInput(...source(job), job.box, job.scale));
        reads.push(...(await readBlocks(ppRec, vocab, crops)));
      }
      return reads;
    } catch {
      // Whatever a phone's runtime lacks, single crops can still be read.
    }
  }
  const reads: OcrRead[] = [];
  for (const job of variants) reads.push(await ppRecBox(ppRec, vocab, ...source(job), job.box, job.scale));
  return reads;
}

export const ppRecVariants = (
  ppRec: ModelSession,
  vocab: readonly string[],
  rgb: Uint8Array,
  w: number,
  boxes: readonly PixelBox[],
  scales: readonly Scale[],
): Promise<OcrRead[]> => ppRecJobs(ppRec, vocab, rgb, w, ppRecJobsFor(boxes, scales));
