import type { InferenceSession, Tensor } from 'onnxruntime-web';
import type { SessionOptions } from './host.ts';
import type { FloatTensor, ModelSession, OcrRead } from './sessions.ts';

/** A text model in a phone's own runtime can also be named to its native readers, and spell what it reads. */
type Session = InferenceSession & {
  handle?: string;
  runCtc?(crop: Tensor): Promise<OcrRead>;
  runCtcBatch?(crops: Tensor): Promise<OcrRead[]>;
};

/** What the engine needs of ONNX Runtime; the builds for Node and for the web both have it. */
export interface OrtRuntime {
  Tensor: new (type: 'float32', data: Float32Array, dims: readonly number[]) => Tensor;
  InferenceSession: { create(model: string | Uint8Array, options?: SessionOptions): Promise<Session> };
}

/** An opened model in the engine's terms. */
function modelOf(ort: OrtRuntime, session: Session): ModelSession {
  const tensorOf = ({ data, dims }: FloatTensor) => new ort.Tensor('float32', data, dims);
  const { handle, runCtc, runCtcBatch } = session;
  return {
    async run(inputs) {
      const feeds: Record<string, Tensor> = {};
      for (const name in inputs) feeds[name] = tensorOf(inputs[name]);
      return (await session.run(feeds)) as unknown as Record<string, FloatTensor>;
    },
    release: () => session.release(),
    ...(handle && { handle }),
    ...(runCtc && { runCtc: (crop) => runCtc(tensorOf(crop)) }),
    ...(runCtcBatch && { runCtcBatch: (crops) => runCtcBatch(tensorOf(crops)) }),
  };
}

export const modelOpener =
  (ort: OrtRuntime) =>
  async (model: string | Uint8Array, options?: SessionOptions): Promise<ModelSession> =>
    modelOf(ort, await ort.InferenceSession.create(model, options));
