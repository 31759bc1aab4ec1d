import type { PixelImage, RgbImage } from '../image/types.ts';
import type { ModelSession } from './sessions.ts';

export interface SessionOptions {
  intraOpNumThreads?: number;
  /** By default every model is rewritten for speed, which can change the last bits of its answers. */
  graphOptimizationLevel?: 'disabled' | 'basic' | 'extended' | 'all';
  /** Where models may run, the first choice first. */
  executionProviders?: readonly ('webgl' | 'wasm')[];
  /** Settings that only one build of the runtime knows. */
  extra?: Record<string, unknown>;
}

export interface ModelFiles {
  /** The engine's own model folder. */
  readonly folder: string;
  /** Bytes of a file, or null where there is none. */
  size(path: string): Promise<number | null>;
  readText(path: string): Promise<string>;
  /** Writes a file for later study, and the folders it lies in. */
  write?(path: string, data: Uint8Array | string): Promise<void>;
}

interface ImageDecoders {
  jpeg(file: Uint8Array, maxBytes: number): PixelImage;
  png(file: Uint8Array, maxBytes: number): PixelImage;
  /** Reads and shrinks in one go, for comparisons; null where that optional library isn't installed. */
  libvips(file: Uint8Array, maxEdge: number): Promise<RgbImage | null>;
}

/** How far a run has come; `done` and `total` count cells. The phone's own reader tells more steps than the server. */
export interface RecognitionProgress {
  stage: 'prep' | 'legend' | 'read' | `lane:${string}`;
  done?: number;
  total?: number;
}

/** What surrounds the engine: a server's process, or a page on a phone. */
export interface EngineHost {
  /** The switches' texts. The engine reads them at the moment of each test, and writes `QTY_READFIX`. */
  readonly env: Record<string, string | undefined>;
  /** Where the host hangs up hooks for the engine, such as `__PP_MODEL_FETCH`. */
  readonly globals: Record<string, unknown>;
  now(): number;
  log(line: string): void;
  progress?(event: RecognitionProgress): void;
  openModel(path: string, options?: SessionOptions): Promise<ModelSession>;
  /** A phone's engine gets its models and pixels handed in, and has neither of these. */
  readonly files?: ModelFiles;
  readonly decoders?: ImageDecoders;
}
