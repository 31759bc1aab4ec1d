import { CREATE_TIMEOUT_MS, createSession, RUN_TIMEOUT_MS, type ShimSettings, threadsOf } from './session.ts';
import { FLOAT, Tensor } from './tensor.ts';

/**
 * ONNX Runtime's web build can't start in every phone's web view. This offers the part of it that the engine uses, and has
 * the phone's own runtime do the work.
 */
function createShim(earlier: object | undefined) {
  const shim = {
    __tsShim: true,
    __tsShimVersion: '1',
    __tsBackend: 'native-ort-android',
    Tensor,
    InferenceSession: {
      create: (model: unknown, options?: object) => createSession(shim as ShimSettings, model, options),
    },
    /** Taken as the web build takes it, and without effect. */
    env: {
      wasm: { numThreads: 1, proxy: false, wasmPaths: '', simd: false, trace: false },
      logLevel: 'warning',
      logVerbosityLevel: 2,
    },
    __shimInfo: () => ({
      shimVersion: shim.__tsShimVersion,
      backend: shim.__tsBackend,
      bridgePresent: Boolean(window.M0?.runTask),
      supportedDtype: FLOAT,
      maxTensorBytes: 8 * 1024 * 1024,
      createTimeoutMs: CREATE_TIMEOUT_MS,
      runTimeoutMs: RUN_TIMEOUT_MS,
      ortWebPresent: earlier !== undefined,
      threadsDefault: threadsOf(shim as ShimSettings),
      digestDefault: (shim as ShimSettings).__tsDigest !== false,
      recCtcDefault: (shim as ShimSettings).__ppRecCtcOff !== true,
      api: ['Tensor', 'InferenceSession.create', 'run', 'inputNames', 'outputNames', 'release', 'env.wasm'],
    }),
    ...(earlier && { __tsOrtWeb: earlier }),
  };
  return shim;
}

export type Shim = ReturnType<typeof createShim> & ShimSettings;

const page = window as unknown as { ort?: Partial<Shim> };
if (!page.ort?.__tsShim) page.ort = createShim(page.ort);
