import { createContext } from '../core/context.ts';
import type { EngineHost } from '../core/host.ts';
import type { LaneOptions } from './options.ts';
import { recognizeVozazo } from './run.ts';

/** The engine's part that phones have: without the server's stages, it loads and starts sooner. */
export function createPhoneEngine(host: EngineHost) {
  const ctx = createContext(host);
  return {
    recognizeVozazo: (imgBuf: Uint8Array | null, options?: LaneOptions) =>
      recognizeVozazo(ctx, imgBuf, options),
  };
}

export type PhoneEngine = ReturnType<typeof createPhoneEngine>;
