import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import createDecoder from '@jsquash/jpeg/codec/dec/mozjpeg_dec.js';
import type { PixelImage } from '../image/types.ts';

const complaints: string[] = [];
// The one JPEG decoder of the engine: what a glyph reads as hangs on its exact pixels.
const decoder = await createDecoder({
  noInitialRun: true,
  wasmBinary: readFileSync(fileURLToPath(import.meta.resolve('@jsquash/jpeg/codec/dec/mozjpeg_dec.wasm'))),
  printErr: (line: string) => complaints.push(line),
} as Parameters<typeof createDecoder>[0]);

/** Width and height from the frame header, so that a giant picture is refused before memory is spent on it. */
function frameSize(file: Uint8Array): { w: number; h: number } {
  let at = 2;
  while (at + 9 < file.length) {
    const marker = file[at + 1];
    if (file[at] !== 0xff || marker === 0xff) at++;
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd9)) at += 2;
    else if (marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc) {
      return { h: (file[at + 5] << 8) | file[at + 6], w: (file[at + 7] << 8) | file[at + 8] };
    } else at += 2 + ((file[at + 2] << 8) | file[at + 3]);
  }
  throw new Error('JPEG without a frame header');
}

export function decodeJPEG(file: Uint8Array, maxBytes: number): PixelImage {
  const { w, h } = frameSize(file);
  if (w * h * 4 > maxBytes) throw new Error(`JPEG of ${w} × ${h} pixels exceeds the memory limit`);
  complaints.length = 0;
  let picture: ImageData | null = null;
  try {
    picture = decoder.decode(file as Uint8Array<ArrayBuffer>, false);
  } catch (error) {
    complaints.push(String(error));
  }
  // A file that is cut short is decoded all the same, the rest in grey; only the message tells.
  if (!picture || complaints.length) throw new Error(complaints[0] ?? 'JPEG can’t be decoded');

  const rgba = picture.data;
  const rgb = new Uint8Array(w * h * 3);
  for (let from = 0, to = 0; to < rgb.length; from += 4) {
    rgb[to++] = rgba[from];
    rgb[to++] = rgba[from + 1];
    rgb[to++] = rgba[from + 2];
  }
  return { rgb, w, h };
}
