import type { InferenceSession, Tensor } from 'onnxruntime-web';
import type { SessionOptions } from './host.ts';
import type { FloatTensor, ModelSession } from './sessions.ts';

/** What the engine needs of ONNX Runtime; the builds for Node and for the web both have it. */
export interface OrtRuntime {
  Tensor: new (type: 'float32', data: Float32Array, dims: readonly number[]) => Tensor;
  InferenceSession: { create(path: string, options?: SessionOptions): Promise<InferenceSession> };
}

export const modelOpener =
  (ort: OrtRuntime) =>
  async (path: string, options?: SessionOptions): Promise<ModelSession> => {
    const session = await ort.InferenceSession.create(path, options);
    return {
      async run(inputs) {
        const feeds: Record<string, Tensor> = {};
        for (const name in inputs)
          feeds[name] = new ort.Tensor('float32', inputs[name].data, inputs[name].dims);
        return (await session.run(feeds)) as unknown as Record<string, FloatTensor>;
      },
      release: () => session.release(),
    };
  };
