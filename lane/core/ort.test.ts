/*
 * Runs real model files through both builds of ONNX Runtime, each wrapped by `modelOpener`, and
 * compares their answers value by value.
 */
import * as node from 'onnxruntime-node';
import * as web from 'onnxruntime-web';
import { expect, test } from 'vitest';
import { modelOpener } from './ort.ts';

/** Models with their input's shape; values anywhere between the extremes that an input takes. */
const MODELS: [string, string, number[]][] = [
  ['cellcnn_v32smf_full.onnx', 'img', [3, 3, 32, 32]],
  ['gridnet_v5.onnx', 'feat', [1, 3, 2048]],
  ['boundary_v5.onnx', 'feat', [1, 11, 160, 160]],
];

test.each(MODELS)('%s answers the same on a server and on a phone', async (file, input, dims) => {
  const path = new URL(`../models/${file}`, import.meta.url).pathname;
  const size = dims.reduce((product, length) => product * length);
  // A sine moved into 0 to 1 gives varied values that are the same on every run.
  const data = Float32Array.from({ length: size }, (_, i) => (Math.sin(i * 0.7) + 1) / 2);
  const onServer = await (await modelOpener(node)(path)).run({ [input]: { data, dims } });
  const onPhone = await (await modelOpener(web)(path)).run({ [input]: { data, dims } });
  expect(Object.keys(onPhone)).toEqual(Object.keys(onServer));
  for (const name in onServer) {
    // The largest gap between two values in the same place. A value missing on the phone's side
    // makes it NaN, which fails the comparison below as well.
    const furthest = onServer[name].data.reduce(
      (most, value, i) => Math.max(most, Math.abs(value - onPhone[name].data[i])),
      0,
    );
    expect(furthest, name).toBeLessThan(1e-3);
  }
});
