/*
 * Opens ONNX models and runs them on float tensors, for tasks sent by a page as well as for
 * readers that call it directly. A page first creates a session, gets a random handle back, and
 * then runs and closes by that handle. A direct caller may pass a model's file name instead, which
 * opens the model on first use. Both ways share one pool, which also counts the runs and their
 * time.
 */
import { createHash, randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import * as ort from 'onnxruntime-node';
import type { FloatTensor, OcrRead } from '../../../lane/core/sessions.ts';
import { charactersOf, spellSteps } from '../../../lane/text/read.ts';
import { ExchangeFiles } from './exchange-files.ts';

/**
 * Holds the promise rather than the session, so callers that come while a model still loads wait
 * for the same load.
 */
interface Opened {
  name: string;
  session: Promise<ort.InferenceSession>;
  runs: number;
  ms: number;
}

/**
 * When both are set, `file` wins over `b64`. Either way the bytes are raw 32-bit floats.
 */
interface Feed {
  name: string;
  dims: number[];
  b64?: string;
  file?: string;
}

export interface Task {
  kind: string;
  model?: string;
  threads?: number;
  handle?: string;
  feeds?: Feed[];
  b64?: string;
  ctcOnly?: boolean;
  digest?: boolean;
  head?: number;
  reset?: boolean;
}

const ONE_CROP = [1, 3, 48, 320];

/**
 * A Buffer may be a window into a larger shared block, so the bytes are first copied into a buffer
 * of their own. Their number must be a multiple of 4, or the conversion throws.
 */
const floatsOf = (bytes: Buffer): Float32Array => new Float32Array(new Uint8Array(bytes).buffer);
/**
 * Shares the tensor's memory instead of copying it.
 */
const bytesOf = ({ buffer, byteOffset, byteLength }: Float32Array): Buffer =>
  Buffer.from(buffer as ArrayBuffer, byteOffset, byteLength);

/** The phone's own model runtime: a pool of opened models, each under a key, for pages and native readers alike. */
export class NativeModels {
  readonly #folder: string;
  readonly #files: ExchangeFiles;
  readonly #pool = new Map<string, Opened>();

  #dictionary: readonly string[] | undefined;

  /** Without `files`, large tensors can't come from a page. */
  constructor(folder: string, files = new ExchangeFiles()) {
    this.#folder = folder;
    this.#files = files;
  }

  /** The text model's characters. */
  get dictionary(): readonly string[] {
    this.#dictionary ??= readFileSync(join(this.#folder, 'ppocrv6_dict.txt'), 'utf8').split('\n');
    return this.#dictionary;
  }

  /** Does what a page's shim or host asks for. */
  async runTask(task: Task): Promise<object> {
    switch (task.kind) {
      case 'ortCreate':
        return this.#create(task);
      case 'ortRun':
        return this.#run(task);
      case 'recCtc': {
        const x = { data: floatsOf(Buffer.from(task.b64 ?? '', 'base64')), dims: ONE_CROP };
        return (await this.readCrops(task.handle, x))[0];
      }
      case 'ortClose':
        return this.#close([task.handle ?? '']);
      case 'closeSessions':
        return this.#close([...this.#pool.keys()]);
      case 'shimStats':
        return this.#stats(task.reset === true);
      case 'memSample':
        return { rssBytes: process.memoryUsage().rss };
      default:
        throw new Error(`unknown task: ${task.kind}`);
    }
  }

  /** Runs a model by its key, or by its file's name. */
  async run(key: string, inputs: Record<string, FloatTensor>): Promise<Record<string, FloatTensor>> {
    // A key that the pool doesn't know is taken for a file name, so a handle used after closing
    // fails as a missing model.
    const opened = this.#pool.get(key) ?? this.#open(key);
    const session = await opened.session;
    const feeds = Object.fromEntries(
      Object.entries(inputs).map(([name, { data, dims }]) => [name, new ort.Tensor('float32', data, dims)]),
    );
    // Timed only after loading is done. Overlapping runs each count their whole wait.
    const start = performance.now();
    const results = await session.run(feeds);
    opened.runs++;
    opened.ms += performance.now() - start;
    return results as unknown as Record<string, FloatTensor>;
  }

  /** What a text model reads in crops. */
  async readCrops(key = '', x: FloatTensor): Promise<OcrRead[]> {
    // Takes the first output only, and the model's input must be called `x`.
    const [{ data, dims }] = Object.values(await this.run(key, { x }));
    const [count, steps, classes] = dims;
    // With dims [2, 40, 100] a crop has 4000 numbers, and the second crop is read from 4000 up to
    // 8000.
    const size = steps * classes;
    const vocabulary = charactersOf(this.dictionary);
    return Array.from({ length: count }, (_, i) =>
      spellSteps(vocabulary, data.subarray(i * size, (i + 1) * size), steps, classes),
    );
  }

  #open(name: string, key = name, threads = 4): Opened {
    // Folders in the name are dropped: `../a/b.onnx` opens `b.onnx` in the model folder.
    const session = ort.InferenceSession.create(join(this.#folder, basename(name)), {
      intraOpNumThreads: threads,
      extra: { session: { intra_op: { allow_spinning: '0' } } },
    });
    const opened = { name, session, runs: 0, ms: 0 };
    this.#pool.set(key, opened);
    // A failed load leaves the pool, so the next use by file name tries again; whoever awaits the
    // session still gets the error.
    session.catch(() => this.#pool.delete(key));
    return opened;
  }

  async #create({ model = '', threads = 4 }: Task): Promise<object> {
    // Each call gets a new handle, so one model created twice has two sessions.
    const handle = randomUUID();
    const { inputNames, outputNames } = await this.#open(model, handle, threads).session;
    return { handle, inputNames, outputNames };
  }

  async #run({ handle = '', feeds = [], ctcOnly, digest, head = 8 }: Task): Promise<object> {
    const inputs: Record<string, FloatTensor> = {};
    for (const { name, dims, b64, file } of feeds) {
      const bytes = file ? this.#files.take(file) : Buffer.from(b64 ?? '', 'base64');
      inputs[name] = { data: floatsOf(bytes), dims };
    }
    if (ctcOnly) return { results: await this.readCrops(handle, inputs.x), outputs: [] };
    const outputs: object[] = [];
    for (const [name, { data, dims }] of Object.entries(await this.run(handle, inputs))) {
      const bytes = bytesOf(data);
      // Without `digest` both values stay falsy, and spreading them below adds nothing.
      const sha256 = digest && createHash('sha256').update(bytes).digest('hex');
      const sums = digest && { sha256, head: [...data.subarray(0, head)] };
      outputs.push({ name, dtype: 'FLOAT', dims, ...this.#files.give(bytes), ...sums });
    }
    return { outputs };
  }

  async #close(keys: string[]): Promise<object> {
    for (const key of keys) {
      const opened = this.#pool.get(key);
      // Taken out before the wait, so that a run starting meanwhile can't pick up a session that
      // is being released.
      this.#pool.delete(key);
      await opened?.session.then((session) => session.release()).catch(() => {});
    }
    // Counts the keys asked for, including those that weren't open.
    return { closed: keys.length };
  }

  #stats(reset: boolean): object {
    const models = [...this.#pool.values()].map(({ name, runs, ms }) => ({ name, runs, ms: Math.round(ms) }));
    // The answer was copied above, so it still shows the counts from before the reset.
    if (reset) for (const opened of this.#pool.values()) Object.assign(opened, { runs: 0, ms: 0 });
    return { models };
  }
}
