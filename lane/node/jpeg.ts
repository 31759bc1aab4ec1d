import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import createDecoder, { type MozJPEGModule } from '@jsquash/jpeg/codec/dec/mozjpeg_dec.js';
import { frameOf } from '../image/jpeg-frame.ts';
import type { PixelImage } from '../image/types.ts';

const codec = new WebAssembly.Module(
  readFileSync(fileURLToPath(import.meta.resolve('@jsquash/jpeg/codec/dec/mozjpeg_dec.wasm'))),
);

/**
 * The one JPEG decoder of the engine: what a glyph reads as hangs on its exact pixels. Every picture gets a fresh one,
 * since a broken file leaves its remains in there, and after some dozens of them the decoder would never answer again.
 */
function startDecoder(remarks: string[]): MozJPEGModule {
  const decoder = {
    printErr: (line: string) => remarks.push(line),
    instantiateWasm(imports: WebAssembly.Imports, ready: (instance: WebAssembly.Instance) => void) {
      const instance = new WebAssembly.Instance(codec, imports);
      ready(instance);
      return instance.exports;
    },
  };
  // Answers a promise of the same object, which is ready at once as it has nothing to load.
  createDecoder(decoder as Partial<MozJPEGModule>);
  return decoder as unknown as MozJPEGModule;
}

/** Other remarks are about spare bytes and odd headers, which many cameras write: the picture is whole. */
const LOSS = /^Premature end|^Corrupt(?!.* extraneous bytes)/;

/** The pixels as they are stored, or turned `upright` as the camera noted. */
export function decodeJPEG(file: Uint8Array, maxBytes: number, upright = false): PixelImage {
  // A giant picture is refused before memory is spent on it.
  const { w, h } = frameOf(file);
  if (w * h * 4 > maxBytes) throw new Error(`JPEG of ${w} × ${h} pixels exceeds the memory limit`);
  const remarks: string[] = [];
  let picture: ImageData | null;
  try {
    picture = startDecoder(remarks).decode(file as Uint8Array<ArrayBuffer>, upright);
  } catch (error) {
    throw new Error(remarks.at(-1) ?? String(error));
  }
  // A file that is cut short is decoded all the same, the rest in grey; only a remark tells.
  const loss = remarks.find((remark) => LOSS.test(remark));
  if (!picture || loss) throw new Error(loss ?? 'JPEG can’t be decoded');

  const rgba = picture.data;
  const rgb = new Uint8Array(w * h * 3);
  for (let from = 0, to = 0; to < rgb.length; from += 4) {
    rgb[to++] = rgba[from];
    rgb[to++] = rgba[from + 1];
    rgb[to++] = rgba[from + 2];
  }
  return { rgb, w: picture.width, h: picture.height };
}
