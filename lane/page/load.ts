import type { EngineHost, SessionOptions } from '../core/host.ts';
import { modelOpener, type OrtRuntime } from '../core/ort.ts';
import type { ModelSession } from '../core/sessions.ts';
import type { PhoneEngine } from '../phone/engine.ts';
import type { PhoneSessions } from '../phone/options.ts';
import { fetchBytes, fetchText, loadScript } from './assets.ts';
import type { LaneLog } from './log.ts';
import { CHART_MODELS, PHONE_MODELS } from './models.ts';
import type { Bundle } from './run.ts';

/** ONNX Runtime as the page has it: its build for the web, or the shim that carries models to the phone's own. */
interface PageRuntime extends OrtRuntime {
  __tsShim?: true;
  env: { wasm: { numThreads?: number; proxy?: boolean; wasmPaths?: string } };
}

export interface RuntimePage {
  ort?: PageRuntime;
  BRAND_PALETTES?: object;
}

/** The switches that phones set: readings are logged in full, so that a failure can tell its reasons. */
const SETTINGS = {
  LEG_CHIPGRID: '1',
  VOZAZO_DBG: '1',
  PP_PROFILE: '1',
  HF_DBG: '1',
  LEGQTY_PP: '1',
  TITLE_META: '1',
  // More at once take more memory, and no less time.
  CELL_CHUNK: '64',
};

/** More threads than a phone has fast cores slow a model down. */
const MOST_THREADS = 4;

/** Keeps what a load brings. Callers that overlap share one load; after a failure the next caller starts again. */
function keeping<Loaded>(load: () => Promise<Loaded>) {
  let kept: Promise<Loaded> | null = null;
  return {
    get(): Promise<Loaded> {
      const loading = kept ?? load();
      kept = loading;
      loading.catch(() => {
        if (kept === loading) kept = null;
      });
      return loading;
    },
    forget(): void {
      kept = null;
    },
  };
}

/** Loads the engine once for the page's life, and its models until they are reset. */
export function createLoader(page: Window & RuntimePage, folder: string, log: LaneLog) {
  const engine = keeping(async () => {
    const ort = await loadRuntime(page, folder);
    const file = 'pipeline.js';
    const { createPhoneEngine } = evaluate(await fetchText(folder + file), file) as {
      createPhoneEngine(host: EngineHost): PhoneEngine;
    };
    const created = createPhoneEngine({
      env: { ...SETTINGS },
      globals: page as unknown as Record<string, unknown>,
      now: () => performance.now(),
      log: log.write,
      openModel: openerOf(ort),
    });
    return { created, ort };
  });

  const bundle = keeping(async (): Promise<Bundle> => {
    const { created, ort } = await engine.get();
    const addressOf = (file: string) => `${folder}models/${file}`;
    const models: Partial<Record<keyof PhoneSessions, ModelSession>> = {};
    // One by one: together they would need the memory of all of them at its peak.
    for (const [role, file] of Object.entries(PHONE_MODELS)) {
      models[role as keyof typeof PHONE_MODELS] = await loadModel(ort, addressOf(file));
    }
    for (const [role, file] of Object.entries(CHART_MODELS)) {
      const model = await loadModel(ort, addressOf(file)).catch(() => null);
      if (model) models[role as keyof typeof CHART_MODELS] = model;
    }
    const ppDict = (await fetchText(addressOf('ppocrv6_dict.txt'))).split('\n');
    const sessions = {
      ...models,
      ppDict,
      ppRecPath: addressOf(PHONE_MODELS.ppRec),
      ppRecNo: null,
      ppRecCpu: null,
    };
    return { engine: created, sessions: sessions as PhoneSessions };
  });

  return { ensureBundle: bundle.get, resetSessions: bundle.forget };
}

async function loadRuntime(page: Window & RuntimePage, folder: string): Promise<PageRuntime> {
  const hasShim = page.ort?.__tsShim === true;
  if (!hasShim) await loadScript(page, `${folder}ort/ort.wasm.min.js`);
  // The engine has its own colours; these are for what the shell runs beside it.
  if (!page.BRAND_PALETTES) await loadScript(page, `${folder}palettes.js`);
  if (!page.ort) throw new Error(hasShim ? 'ort-shim 丢失' : 'onnxruntime-web 加载失败');
  if (!page.BRAND_PALETTES) throw new Error('palettes 加载失败');
  const threads = page.crossOriginIsolated ? Math.min(MOST_THREADS, page.navigator.hardwareConcurrency) : 1;
  Object.assign(page.ort.env.wasm, { numThreads: threads, proxy: false, wasmPaths: `${folder}ort/` });
  return page.ort;
}

const PROVIDERS: SessionOptions = { executionProviders: ['webgl', 'wasm'] };

/** The shim finds a model by its name; the runtime in the page needs its bytes. */
const openerOf =
  (ort: PageRuntime): EngineHost['openModel'] =>
  async (path, options) =>
    modelOpener(ort)(ort.__tsShim ? path : await fetchBytes(path), { ...PROVIDERS, ...options });

/**
 * The runtime in the page takes long to open a model, and most charts are read without the largest: there each is opened
 * when it is first used. Its file has to be there from the start.
 */
export async function loadModel(ort: PageRuntime, address: string): Promise<ModelSession> {
  const open = modelOpener(ort);
  if (ort.__tsShim) return open(address, PROVIDERS);
  let file: Uint8Array | null = await fetchBytes(address);
  const model = keeping(async () => {
    const opened = await open(file as Uint8Array, PROVIDERS);
    // Its memory is needed: the runtime has a copy.
    file = null;
    return opened;
  });
  return { run: async (inputs) => (await model.get()).run(inputs) };
}

/** Runs a module's text and answers what it exports. It gets all that it needs of its surroundings handed in. */
function evaluate(source: string, file: string): unknown {
  const module = { exports: {} };
  const require = (name: string) => {
    throw new Error(`本机管线不支持依赖 ${name}（${file}）`);
  };
  new Function('module', 'exports', 'require', `${source}\n//# sourceURL=${file}`)(
    module,
    module.exports,
    require,
  );
  return module.exports;
}
