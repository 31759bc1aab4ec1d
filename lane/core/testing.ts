import { createContext, type EngineContext } from './context.ts';
import type { EngineHost } from './host.ts';

/** An engine's context for tests, with switches as given and no models, files or decoders but those handed in. */
export function testContext(
  env: Record<string, string | undefined> = {},
  host: Partial<EngineHost> = {},
): EngineContext {
  return createContext({
    globals: {},
    now: () => 0,
    log: () => {},
    openModel: (path) => Promise.reject(new Error(`no model ${path}`)),
    ...host,
    env,
  });
}
