import { callNow, type NativeReply } from './native.ts';
import { accepted, asShimError, ShimError } from './shim-error.ts';
import { bytesOf, fromBase64, toBase64 } from './tensor.ts';

/** Larger inputs than this go through a file: the phone's side takes no endless texts. */
export const LARGEST_INLINE = 4_194_304;
/** A multiple of 3, so that only the last piece's text needs padding. */
const PIECE = 196_608;

function call(...parameters: Parameters<typeof callNow>): NativeReply {
  try {
    return accepted(callNow(...parameters));
  } catch (error) {
    throw asShimError(error);
  }
}

let written = 0;

/** Hands an input over piece by piece; the phone's side removes the file. */
export function writeTensor(name: string, data: Float32Array): { file: string; bytes: number } {
  const safe = name.replace(/[^A-Za-z0-9_.-]/g, '_').slice(0, 80);
  const file = `shim-in-${++written}-${safe}.f32`;
  const bytes = bytesOf(data);
  for (let start = 0, index = 0; start < bytes.length; start += PIECE, index++) {
    const piece = bytes.subarray(start, start + PIECE);
    call('shimWriteChunk', file, index, toBase64(piece), start + PIECE >= bytes.length);
  }
  return { file, bytes: bytes.length };
}

/** Takes an output over, and removes its file when all of it has come. */
export function readTensor(output: string, file: string, size: number): Float32Array {
  const bytes = new Uint8Array(size);
  let count = 0;
  for (let isEnd = false; count < size && !isEnd; ) {
    const { b64, eof } = call('readFileB64', file, count, PIECE);
    const piece = fromBase64(String(b64 ?? ''));
    bytes.set(piece.subarray(0, size - count), count);
    count += piece.length;
    isEnd = piece.length === 0 || eof === true;
  }
  if (count !== size) throw new ShimError('file_mismatch', `${output}: ${count} != ${size}`);
  call('shimDeleteFile', file);
  return new Float32Array(bytes.buffer);
}
