import { type Setting, settingsOf } from '../switches.ts';
import type { EngineHost } from './host.ts';
import { createRunState, type RunState } from './run-state.ts';
import type { ModelCache } from './sessions.ts';

/** Handed to every function that reads a switch, keeps state or asks something of the host. */
export interface EngineContext {
  readonly host: EngineHost;
  /** `setting('ROCR_MS')` answers the switch's value at this moment, in its own type. */
  readonly setting: Setting;
  readonly run: RunState;
  /** The loaded models; they live as long as the engine. */
  readonly models: ModelCache;
  /** What modules keep for as long as the engine lives, by the function that made it: see `once`. */
  readonly memory: Map<unknown, unknown>;
}

/** Starts an engine in its surroundings. */
export function createContext(host: EngineHost): EngineContext {
  // The quantity readers' newer flow is an experiment by its form, yet on unless the host decides.
  if (host.env.QTY_READFIX === undefined && host.env.QTY_READFIX_OFF !== '1') host.env.QTY_READFIX = '1';
  return {
    host,
    setting: settingsOf(host.env),
    run: createRunState(),
    models: { ppStat: 'off', loads: new Map() },
    memory: new Map(),
  };
}

/** What `make` answered when this engine first asked for it. `make` is a function of the module, never a new one. */
export function once<Made>(ctx: EngineContext, make: (ctx: EngineContext) => Made): Made {
  if (!ctx.memory.has(make)) ctx.memory.set(make, make(ctx));
  return ctx.memory.get(make) as Made;
}

/** The same engine, for a run of its own. */
export const forNewRun = (ctx: EngineContext): EngineContext => ({ ...ctx, run: createRunState() });

/** Writes a diagnostic line, composed only when `HF_DBG` asks for it. */
export function trace(ctx: EngineContext, tag: string, line: () => string): void {
  if (ctx.setting('HF_DBG')) ctx.host.log(`[${tag}] ${line()}`);
}
