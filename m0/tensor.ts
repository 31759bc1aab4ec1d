/** The only type that the engine's models take and answer. */
export const FLOAT = 'float32';

/**
 * Holds floats and their shape. A Float32Array or buffer is shared, not copied, so later writes to
 * it show here; a plain array is copied, and so are the dims. Without dims the shape is flat: 6
 * floats give [6].
 */
export class Tensor {
  readonly type = FLOAT;
  readonly data: Float32Array;
  readonly dims: readonly number[];
  readonly size: number;

  constructor(
    type: string,
    data: Float32Array | ArrayBuffer | ArrayBufferView | number[],
    dims?: readonly number[],
  ) {
    if (type !== FLOAT) throw new Error(`shim_unsupported_dtype: ${type}`);
    this.data = floatsOf(data);
    this.size = this.data.length;
    this.dims = dims ? [...dims] : [this.size];
  }
}

function floatsOf(data: unknown): Float32Array {
  // Has to come before the isView test, which a Float32Array would also pass.
  if (data instanceof Float32Array) return data;
  if (data instanceof ArrayBuffer) return new Float32Array(data);
  // Reads the same bytes as floats without converting numbers. 10 bytes give 2 floats, and an
  // offset that isn't a multiple of 4 throws.
  if (ArrayBuffer.isView(data)) return new Float32Array(data.buffer, data.byteOffset, data.byteLength >> 2);
  if (Array.isArray(data)) return Float32Array.from(data);
  throw new Error(`shim_bad_tensor_data: ${data === null ? 'null' : typeof data}`);
}

/**
 * Keeps offset and length, since a tensor may be a window on a larger buffer whose other bytes
 * mustn't go along.
 */
export const bytesOf = ({ buffer, byteOffset, byteLength }: Float32Array): Uint8Array =>
  new Uint8Array(buffer, byteOffset, byteLength);

const DIGITS = new TextEncoder().encode('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/');
const PADDING = '='.charCodeAt(0);

/** Newer web views turn bytes into text and back by themselves, ten times as fast. */
interface NewBytes extends Uint8Array {
  toBase64?(): string;
}
const NewBytes = Uint8Array as typeof Uint8Array & {
  fromBase64?(text: string): Uint8Array<ArrayBuffer>;
};

/** By hand where need be: tensors have millions of bytes, and a page's older ways take thirty times as long. */
export function toBase64(bytes: Uint8Array): string {
  const quick = (bytes as NewBytes).toBase64?.();
  if (quick !== undefined) return quick;
  const text = new Uint8Array(4 * Math.ceil(bytes.length / 3));
  for (let from = 0, to = 0; from < bytes.length; from += 3) {
    // Absent bytes count as 0. The single byte 77 gives the digits 19, 16, 0, 0, and the padding
    // below turns TQAA into TQ==.
    const three = (bytes[from] << 16) | ((bytes[from + 1] ?? 0) << 8) | (bytes[from + 2] ?? 0);
    for (let shift = 18; shift >= 0; shift -= 6) text[to++] = DIGITS[(three >> shift) & 63];
  }
  // The outer remainder turns 3 into 0 when the length is a multiple of 3.
  const missing = (3 - (bytes.length % 3)) % 3;
  text.fill(PADDING, text.length - missing);
  return new TextDecoder().decode(text);
}

export function fromBase64(base64: string): Uint8Array<ArrayBuffer> {
  if (NewBytes.fromBase64) return NewBytes.fromBase64(base64);
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  // atob gives one character for each byte, with codes from 0 to 255.
  for (let i = 0; i < bytes.length; i++) bytes[i] = text.charCodeAt(i);
  return bytes;
}
