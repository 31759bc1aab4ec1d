/*
 * Opens models on the phone's side and gives back session objects whose calls travel as JSON
 * tasks. Every task passes through runTask, which turns a refusal or a bridge failure into a
 * ShimError. A run checks its feeds, sends each one inline or as a file, and rebuilds tensors from
 * the reply. The whole reply rides along under a hidden key, where a batch read finds its texts.
 * The handle from ortCreate ties later tasks to their session, so creation has to finish first.
 */
import type { OcrRead } from '../lane/core/sessions.ts';
import { callNative, type NativeReply } from './native.ts';
import { accepted, asShimError, ShimError } from './shim-error.ts';
import { bytesOf, FLOAT, fromBase64, Tensor, toBase64 } from './tensor.ts';
import { LARGEST_INLINE, readTensor, writeTensor } from './tensor-files.ts';

export const CREATE_TIMEOUT_MS = 120_000;
/** Longer than the phone's side works on any task, so that none is given up while it still runs. */
export const RUN_TIMEOUT_MS = 200_000;

/** What the host page can set for all models. */
export interface ShimSettings {
  /** For sessions created from then on. */
  __tsThreads?: number;
  /** False spares the phone's side the sums over each output. */
  __tsDigest?: boolean;
  /** Leaves the text model's own decoder off sessions created from then on. */
  __ppRecCtcOff?: boolean;
}

/**
 * In lower case, because providerOf lowers the callers' names before it looks here.
 */
const PROVIDERS = ['cpu', 'xnnpack', 'nnapi'];
/**
 * A missing setting, zero and negative numbers all give 4.
 */
export const threadsOf = ({ __tsThreads = 0 }: ShimSettings): number => (__tsThreads > 0 ? __tsThreads : 4);

interface CreateOptions {
  __ep?: string;
  __threads?: number;
  __model?: string;
  executionProviders?: readonly (string | { name: string })[];
}

interface RunOptions {
  __outB64?: boolean;
  __head?: number;
  __runTwice?: boolean;
  __ctcOnly?: boolean;
  __digest?: boolean;
}

type Results = Record<string, Tensor>;

async function runTask(
  task: { kind: string } & Record<string, unknown>,
  timeoutMs: number,
): Promise<NativeReply> {
  const call = { name: task.kind, timeoutMs, callback: '__m0ortshim', unreadable: '' };
  try {
    // The await has to stay inside the try: a promise returned as it is would reject past this
    // catch.
    return accepted(await callNative({ method: 'runTask', argument: JSON.stringify(task), ...call }));
  } catch (error) {
    throw asShimError(error);
  }
}

/** Opens a model of the phone's own folder, which knows it by its file's name. */
export async function createSession(settings: ShimSettings, model: unknown, options: CreateOptions = {}) {
  // An __ep goes out as written, without a look at PROVIDERS.
  const meta = await runTask(
    {
      kind: 'ortCreate',
      model: nameOf(model, options),
      ep: options.__ep ?? providerOf(options),
      threads: options.__threads ?? threadsOf(settings),
    },
    CREATE_TIMEOUT_MS,
  );
  const handle = String(meta.handle);
  const inputNames = (meta.inputNames ?? []) as string[];
  const outputNames = (meta.outputNames ?? []) as string[];
  const run = (feeds: Record<string, Tensor>, wanted: RunOptions = {}) =>
    runModel(settings, handle, feeds, wanted);
  return {
    handle,
    inputNames,
    outputNames,
    numInputs: inputNames.length,
    numOutputs: outputNames.length,
    __shimMeta: meta,
    run,
    release: () => runTask({ kind: 'ortClose', handle }, CREATE_TIMEOUT_MS),
    ...(settings.__ppRecCtcOff !== true && {
      // When the setting is true both methods are absent, so callers have to test for them before
      // a call.
      runCtc: (crop: Tensor) => readCrop(handle, crop),
      runCtcBatch: (crops: Tensor) => readCrops(run, crops),
    }),
  };
}

function nameOf(model: unknown, { __model }: CreateOptions): string {
  // A text loses its query and fragment, then its folders: a/b.onnx?v=2 gives b.onnx. Anything
  // else, such as bytes, needs __model. An address that ends in a slash leaves an empty name,
  // which is refused like a missing one.
  const name =
    typeof model === 'string'
      ? model
          .replace(/[?#].*$/, '')
          .split('/')
          .pop()
      : model && __model;
  if (!name) throw new ShimError('need_model_name', '给了模型字节却没有文件名，请改传模型地址');
  return name as string;
}

function providerOf({ executionProviders = [] }: CreateOptions): string {
  const names = executionProviders.map((one) => (typeof one === 'string' ? one : one.name).toLowerCase());
  // The caller's order decides, not that of PROVIDERS: webgl, XNNPACK, cpu gives xnnpack.
  return names.find((name) => PROVIDERS.includes(name)) ?? 'cpu';
}

async function runModel(
  settings: ShimSettings,
  handle: string,
  feeds: Record<string, Tensor>,
  { __outB64, __head, __runTwice, __ctcOnly, __digest }: RunOptions,
): Promise<Results> {
  const inputs = Object.entries(feeds);
  if (!inputs.length) throw new ShimError('empty_feeds', 'run() 未给任何输入');
  // The digest setting is read anew for each run, while threads are fixed at creation. A __digest
  // given with the run wins over it; without one, only a setting of false turns the sums off.
  const reply = await runTask(
    {
      kind: 'ortRun',
      handle,
      feeds: inputs.map(([name, tensor]) => feedOf(name, tensor)),
      outB64: __outB64 !== false,
      head: __head ?? 8,
      runTwice: Boolean(__runTwice),
      ctcOnly: __ctcOnly === true,
      digest: __digest ?? settings.__tsDigest !== false,
    },
    RUN_TIMEOUT_MS,
  );
  const results: Results = {};
  for (const output of (reply.outputs ?? []) as Output[]) {
    // An output of this name would be overwritten by the reply below.
    if (output.name === REPLY) throw new ShimError('name_clash', '模型输出名与垫片内部键 __shim 冲突');
    results[output.name] = tensorOf(output);
  }
  // A property defined this way isn't enumerable, so Object.keys, Object.entries and spreading
  // show the outputs alone.
  return Object.defineProperty(results, REPLY, { value: reply });
}

/** Where a run's results keep the phone's whole answer, out of sight of whoever lists the outputs. */
const REPLY = '__shim';

function feedOf(name: string, tensor: Tensor): object {
  // Checked at run time too, since an object with the same fields would pass for a tensor until
  // its bytes are read.
  if (!(tensor instanceof Tensor)) throw new ShimError('bad_feed', `${name} 不是垫片构造的 float32 Tensor`);
  const { data, dims } = tensor;
  // Exactly 4,194,304 bytes, or 1,048,576 floats, still go inline; one float more goes through a
  // file. Either way the fields that say where the data is are merged into the feed.
  const value = data.byteLength > LARGEST_INLINE ? writeTensor(name, data) : { b64: toBase64(bytesOf(data)) };
  return { name, dtype: FLOAT, dims, ...value };
}

interface Output {
  name: string;
  dtype: string;
  dims: number[];
  b64?: string;
  file?: string;
  bytes?: number;
  unsupportedDtype?: string;
  unsupported?: string;
}

/**
 * Takes the data from a file first, then from inline text. A type other than FLOAT keeps its name,
 * so the Tensor constructor refuses it.
 */
function tensorOf(output: Output): Tensor {
  const type = output.dtype === 'FLOAT' ? FLOAT : output.dtype;
  if (output.file)
    return new Tensor(type, readTensor(output.name, output.file, output.bytes ?? 0), output.dims);
  // Compared with undefined because an empty text is a valid output without elements.
  if (output.b64 !== undefined)
    return new Tensor(type, fromBase64(output.b64).buffer as ArrayBuffer, output.dims);
  // No data came: the reply's own marks choose the reason, and without a mark it counts as too
  // large.
  const reason = output.unsupportedDtype
    ? 'unsupported_output_dtype'
    : output.unsupported
      ? 'unsupported_output_type'
      : 'payload_too_large';
  throw new ShimError(reason, `${output.name} ${JSON.stringify(output).slice(0, 300)}`);
}

const needTensor = (tensor: unknown, operation: string): void => {
  if (!(tensor instanceof Tensor)) {
    throw new ShimError('bad_feed', `${operation} 输入不是垫片构造的 float32 Tensor`);
  }
};

async function readCrop(handle: string, crop: Tensor): Promise<OcrRead> {
  needTensor(crop, 'runCtc');
  const { text, conf } = await runTask(
    { kind: 'recCtc', handle, b64: toBase64(bytesOf(crop.data)) },
    RUN_TIMEOUT_MS,
  );
  // A missing or mistyped field becomes an empty text or a confidence of 0, not an error.
  return { text: typeof text === 'string' ? text : '', conf: typeof conf === 'number' ? conf : 0 };
}

/** Many crops at once: only their texts come back, not the text model's large tables. */
async function readCrops(
  run: (feeds: Record<string, Tensor>, options: RunOptions) => Promise<Results>,
  crops: Tensor,
): Promise<OcrRead[]> {
  needTensor(crops, 'runCtcBatch');
  // The feed is named x whatever the model calls its input. Going through run lets a large batch
  // cross as a file.
  const results = await run({ x: crops }, { __ctcOnly: true, __outB64: false, __digest: false });
  const { results: reads } = (results as Results & { [REPLY]: NativeReply })[REPLY];
  // The reads sit beside the outputs in the reply, so they are taken from the hidden key.
  if (!Array.isArray(reads)) throw new ShimError('bad_reply', 'ortRun ctcOnly 回包缺 results 数组');
  return reads;
}
