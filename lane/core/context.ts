import { buildFamilies, type ColourFamilies } from '../colour/family.ts';
import type { NearestBead } from '../colour/nearest.ts';
import type { RulerReaders } from '../lattice/final-checks.ts';
import type { EngineHost } from './host.ts';
import type { ModelCache } from './model-sessions.ts';
import { createRunState, type RunState } from './run-state.ts';
import { type Setting, settingsOf } from './switches.ts';

/** Handed to every function that reads a switch, keeps state or asks something of the host. */
export interface EngineContext {
  readonly host: EngineHost;
  /** `setting('ROCR_MS')` answers the switch's value at this moment, in its own type. */
  readonly setting: Setting;
  readonly run: RunState;
  /** The loaded models; they live as long as the engine. */
  readonly models: ModelCache;
  /** The nearest bead per colour asked for so far. */
  readonly nearestBeads: Map<number, NearestBead>;
  readonly families: ColourFamilies | null;
  /** Readers of the rulers printed around a chart; finding its lattice asks those that are there. */
  readonly rulers: RulerReaders;
  /** Limits that keep the value they had when the engine started. */
  readonly limits: { readonly longEdge: number; readonly nearestBeads: number };
}

/** Starts an engine in its surroundings. */
export function createContext(host: EngineHost): EngineContext {
  // The quantity readers' newer flow is an experiment by its form, yet on unless the host decides.
  if (host.env.QTY_READFIX === undefined && host.env.QTY_READFIX_OFF !== '1') host.env.QTY_READFIX = '1';
  const setting = settingsOf(host.env);
  return {
    host,
    setting,
    run: createRunState(),
    models: { ppStat: 'off', loads: new Map() },
    nearestBeads: new Map(),
    families: buildFamilies(setting),
    rulers: {},
    limits: { longEdge: setting('MAX_LONG_EDGE'), nearestBeads: setting('CARB_CACHE_MAX') },
  };
}

/** The same engine, for a run of its own. */
export const forNewRun = (ctx: EngineContext): EngineContext => ({ ...ctx, run: createRunState() });

/** Writes a diagnostic line, composed only when `HF_DBG` asks for it. */
export function trace(ctx: EngineContext, tag: string, line: () => string): void {
  if (ctx.setting('HF_DBG')) ctx.host.log(`[${tag}] ${line()}`);
}
