/**
 * The phone's side of this page. What takes time is answered by calling a global function of the given name with JSON
 * text; the file operations answer at once, in the same form.
 */
interface NativeModels {
  runTask?(task: string, callback: string): void;
  writeRgba?(uri: string, callback: string): void;
  laneRead?(request: string): void;
  laneDet?(request: string): void;
  visionOcr?(request: string): void;
  shimWriteChunk?(file: string, index: number, base64: string, isLast: boolean): string;
  readFileB64?(file: string, offset: number, length: number): string;
  shimDeleteFile?(file: string): string;
}

declare global {
  interface Window {
    M0?: NativeModels;
  }
}

export type NativeReply = { ok?: boolean; reason?: string; message?: string } & Record<string, unknown>;

/** A failure with the word by which the phone's side tells it from others. */
export class NativeError extends Error {
  readonly reason: string;

  constructor(reason: string, message: string) {
    super(message);
    this.reason = reason;
  }
}

const missing = (method: string) =>
  new NativeError('bridge_missing', `M0.${method} 不存在（页面来源不在白名单，或桥未注册）`);

function parseReply(text: unknown, before: string): NativeReply {
  try {
    return JSON.parse(String(text));
  } catch {
    throw new NativeError('bad_json', before + String(text).slice(0, 200));
  }
}

interface Call {
  method: 'runTask' | 'writeRgba';
  argument: string;
  /** What is asked for, in messages. */
  name: string;
  timeoutMs: number;
  /** The global functions that take the answers are named by this and a number. */
  callback: string;
  /** What a message begins with when the answer can't be read. */
  unreadable: string;
}

let calls = 0;

/** Asks the phone's side and waits `timeoutMs` for its answer; later ones find nobody. */
export function callNative({ method, argument, name, timeoutMs, ...call }: Call): Promise<NativeReply> {
  const operation = window.M0?.[method];
  if (!operation) return Promise.reject(missing(method));
  const callback = `${call.callback}_${++calls}`;
  const answers = window as unknown as Record<string, (text: unknown) => void>;
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      delete answers[callback];
      reject(new NativeError('js_timeout', `${name} 超过 ${timeoutMs}ms 未回`));
    }, timeoutMs);
    answers[callback] = (text) => {
      clearTimeout(timer);
      delete answers[callback];
      try {
        resolve(parseReply(text, call.unreadable));
      } catch (error) {
        reject(error);
      }
    };
    operation.call(window.M0, argument, callback);
  });
}

/** One of the operations that answer at once. */
export function callNow(method: 'readFileB64' | 'shimWriteChunk' | 'shimDeleteFile', ...values: unknown[]) {
  const operation = window.M0?.[method] as ((...values: unknown[]) => string) | undefined;
  if (!operation) throw missing(method);
  return parseReply(operation.apply(window.M0, values), `${method} 返回 `);
}
