/*
 * Checks that a failed opening isn't kept while a successful one is: the first run rejects, the
 * second opens the model again, and the third reuses it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { loadModel } from './load.ts';

afterEach(() => vi.unstubAllGlobals());

test('a model that could not be opened for want of memory is opened by the next chart', async () => {
  vi.stubGlobal('fetch', async () => new Response(new Uint8Array(8)));
  const answer = { letter: { data: new Float32Array(1), dims: [1] } };
  const create = vi
    .fn()
    .mockRejectedValueOnce(new Error('out of memory'))
    .mockResolvedValue({ run: async () => answer });
  // Without the shim's mark, `loadModel` fetches the bytes and puts off `create` until the first
  // run.
  const ort = { InferenceSession: { create }, Tensor: class {} };
  const model = await loadModel(ort as unknown as Parameters<typeof loadModel>[0], 'cells.onnx');
  await expect(model.run({})).rejects.toThrow('out of memory');
  expect(await model.run({})).toBe(answer);
  expect(await model.run({})).toBe(answer);
  expect(create).toHaveBeenCalledTimes(2);
});
