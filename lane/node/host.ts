import { readFile, stat } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import * as ort from 'onnxruntime-node';
import type { EngineHost } from '../core/host.ts';
import { modelOpener } from '../core/ort.ts';
import { decodeJPEG } from './jpeg.ts';
import { decodeWithLibvips } from './libvips.ts';
import { decodePNG } from './png.ts';

/** A server's process as the engine's surroundings. */
export const nodeHost: EngineHost = {
  env: process.env,
  globals: globalThis as unknown as Record<string, unknown>,
  now: () => performance.now(),
  log: (line) => console.error(line),
  openModel: modelOpener(ort),
  files: {
    folder: fileURLToPath(new URL('../models', import.meta.url)),
    size: (path) =>
      stat(path).then(
        (file) => file.size,
        () => null,
      ),
    readText: (path) => readFile(path, 'utf8'),
  },
  decoders: { jpeg: decodeJPEG, png: decodePNG, libvips: decodeWithLibvips },
};
