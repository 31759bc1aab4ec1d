import { mkdir, readFile, stat, writeFile } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import * as ort from 'onnxruntime-node';
import type { EngineHost } from '../core/host.ts';
import { modelOpener } from '../core/ort.ts';
import { decodeJPEG } from './jpeg.ts';
import { decodeWithLibvips } from './libvips.ts';
import { decodePNG } from './png.ts';

const openModel = modelOpener(ort);

/** Otherwise the model's threads wait for more work at full speed, and slow down all that comes between two runs. */
const CALM_THREADS = { session: { intra_op: { allow_spinning: '0' } } };

const decoders = {
  jpeg: decodeJPEG,
  png: decodePNG,
  libvips: decodeWithLibvips,
};

/** To these, sharing their work costs more than it brings. */
const SMALL_MODELS = /gridnet|boundary|gridcrop/;

/** The runtime uses a single core unless told otherwise. */
const threadsFor = (path: string): number => (SMALL_MODELS.test(path) ? 1 : availableParallelism());

/** A server's process as the engine's surroundings. */
export const nodeHost: EngineHost = {
  env: process.env,
  globals: globalThis as unknown as Record<string, unknown>,
  now: () => performance.now(),
  log: (line) => console.error(line),
  openModel: (path, options) =>
    openModel(path, { extra: CALM_THREADS, intraOpNumThreads: threadsFor(path), ...options }),
  files: {
    folder: fileURLToPath(new URL('../models', import.meta.url)),
    size: (path) =>
      stat(path).then(
        (file) => file.size,
        () => null,
      ),
    readText: (path) => readFile(path, 'utf8'),
    write: async (path, data) => {
      await mkdir(dirname(path), { recursive: true });
      await writeFile(path, data);
    },
  },
  decoders,
};

/** For people's photographs: phones store them lying, and every screen that shows one turns it upright. */
export const uploadHost: EngineHost = {
  ...nodeHost,
  decoders: { ...decoders, jpeg: (file, maxBytes) => decodeJPEG(file, maxBytes, true) },
};
