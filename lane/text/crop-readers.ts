/*
 * Saves work in reading text: narrow crops go through a smaller input, repeated jobs are answered
 * from a cache, and requests of one turn are joined. Boxes and scales of a legend become jobs in a
 * shared queue; a microtask sends them through the cache to the phone's reader or, failing that,
 * the model, and each caller gets its own slice.
 */
import { type EngineContext, trace } from '../core/context.ts';
import type { ModelSession, OcrRead } from '../core/sessions.ts';
import type { PixelBox } from '../image/pixel-box.ts';
import type { PixelImage } from '../image/types.ts';
import { jobsFor, type NativeReader, type ReadJob, readJobs, type Scale, textWidth } from './read.ts';

export const boxKey = ({ x0, y0, x1, y1 }: PixelBox): string => `${x0},${y0},${x1},${y1}`;

/** Reads short texts through a narrower input, which takes a phone less time; when that fails, all as usual. */
export function narrowReader(ctx: EngineContext, read: NativeReader, width: number): NativeReader {
  return async (boxes, handle, bilinear2x, batchSize) => {
    const places = [...boxes.keys()];
    const narrow = places.filter((i) => textWidth(boxes[i]) <= width);
    const wide = places.filter((i) => textWidth(boxes[i]) > width);
    if (!narrow.length) return read(boxes, handle, bilinear2x, batchSize);
    const answers: OcrRead[] = [];
    const readGroup = async (group: readonly number[], columns?: number) => {
      if (!group.length) return;
      const part = group.map((i) => boxes[i]);
      const reads = await read(part, handle, bilinear2x, batchSize, columns);
      // A wrong count throws, so that the catch reads all boxes again instead of leaving gaps.
      if (reads.length !== group.length) throw new Error('OCR crop result count mismatch');
      // The groups are read apart, so each answer goes back to its box's place in the caller's
      // list.
      for (const [at, i] of group.entries()) answers[i] = reads[at];
    };
    try {
      await readGroup(narrow, width);
      await readGroup(wide);
      return answers;
    } catch (error) {
      trace(ctx, 'PP_COMPACT', () => `fallback ${error}`);
      return read(boxes, handle, bilinear2x, batchSize);
    }
  };
}

/** What a run's readers were asked for, and how much of it they knew already. */
export interface ReadStats {
  requested: number;
  reused: number;
  reads: number;
}

/** Reads every different job once, as long as the cache lives. Failed reads are tried again. */
export function rememberingReader<Job, Read>(
  keyOf: (job: Job) => string,
  infer: (jobs: Job[]) => Promise<readonly Read[]>,
  stats: ReadStats,
  cache: Map<string, Read> = new Map(),
): (jobs: readonly Job[]) => Promise<Read[]> {
  return async (jobs) => {
    const missing = new Map<string, Job>();
    for (const job of jobs) {
      const key = keyOf(job);
      if (!cache.has(key) && !missing.has(key)) missing.set(key, job);
    }
    stats.requested += jobs.length;
    // Doubles within one call count as reused, too: A, A, B with an empty cache gives 3 requested,
    // 1 reused.
    stats.reused += jobs.length - missing.size;
    if (missing.size) {
      stats.reads++;
      const reads = await infer([...missing.values()]);
      // Nothing is stored before the count is right, so a failed or short answer leaves the cache
      // as it was.
      if (reads.length !== missing.size) throw new Error('PP rec result count mismatch');
      for (const [i, key] of [...missing.keys()].entries()) cache.set(key, reads[i]);
    }
    return jobs.map((job) => cache.get(keyOf(job)) as Read);
  };
}

const jobKey = ({ box, scale }: ReadJob): string => {
  // True and 2 share a key, and so do false and 1, as factors below 2 become 0.
  const factor = scale === true ? 2 : Number(scale);
  return `${boxKey(box)}:${factor >= 2 ? factor : 0}`;
};

interface Request {
  jobs: ReadJob[];
  resolve(reads: OcrRead[]): void;
  reject(error: unknown): void;
}

interface CropSources {
  /** Readings that others share. */
  known?: Map<string, OcrRead> | undefined;
  /** A phone's own reader of crops. */
  nativeJobs?: ((jobs: readonly ReadJob[]) => Promise<OcrRead[]>) | undefined;
}

/** Reads boxes at several scales. What is asked for in one turn, by however many chips, is read together. */
export function legendBoxReader(
  ctx: EngineContext,
  ppRec: ModelSession,
  vocab: readonly string[],
  image: PixelImage,
  stats: ReadStats,
  { known, nativeJobs }: CropSources = {},
): (boxes: readonly PixelBox[], scales: readonly Scale[]) => Promise<OcrRead[]> {
  const infer = async (jobs: ReadJob[]) => {
    const native = await nativeJobs?.(jobs).catch((error) => {
      trace(ctx, 'CHIPGRID', () => `native crop fallback ${error}`);
    });
    return native ?? readJobs(ppRec, vocab, image, jobs);
  };
  const read = rememberingReader(jobKey, infer, stats, known);
  let pending: Request[] = [];
  const flush = async () => {
    const requests = pending;
    // Emptied before the wait, so that requests arriving during a read form a batch of their own.
    pending = [];
    try {
      const reads = await read(requests.flatMap(({ jobs }) => jobs));
      let at = 0;
      for (const { jobs, resolve } of requests) {
        // Reads keep the order of the jobs, doubles included: after a request of 2 jobs, one of 3
        // takes places 2 to 4.
        resolve(reads.slice(at, at + jobs.length));
        at += jobs.length;
      }
    } catch (error) {
      for (const { reject } of requests) reject(error);
    }
  };
  return (boxes, scales) =>
    new Promise((resolve, reject) => {
      // Only a batch's first request queues the flush, which runs after the current synchronous
      // code and so finds this push and later ones.
      if (!pending.length) queueMicrotask(flush);
      pending.push({ jobs: jobsFor(boxes, scales), resolve, reject });
    });
}
