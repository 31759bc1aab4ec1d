/** The only type that the engine's models take and answer. */
export const FLOAT = 'float32';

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
  if (data instanceof Float32Array) return data;
  if (data instanceof ArrayBuffer) return new Float32Array(data);
  if (ArrayBuffer.isView(data)) return new Float32Array(data.buffer, data.byteOffset, data.byteLength >> 2);
  if (Array.isArray(data)) return Float32Array.from(data);
  throw new Error(`shim_bad_tensor_data: ${data === null ? 'null' : typeof data}`);
}

export const bytesOf = ({ buffer, byteOffset, byteLength }: Float32Array): Uint8Array =>
  new Uint8Array(buffer, byteOffset, byteLength);

/** A function takes no more arguments than this many characters at once. */
const SLICE = 0x8000;

export function toBase64(bytes: Uint8Array): string {
  let text = '';
  for (let i = 0; i < bytes.length; i += SLICE) text += String.fromCharCode(...bytes.subarray(i, i + SLICE));
  return btoa(text);
}

export const fromBase64 = (base64: string): Uint8Array =>
  Uint8Array.from(atob(base64), (c) => c.charCodeAt(0));
