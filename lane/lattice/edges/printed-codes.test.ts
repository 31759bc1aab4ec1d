import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { nodeHost } from '../../node/host.ts';
import { decodePNG } from '../../node/png.ts';
import { growOverCodes } from './printed-codes.ts';

const chart = decodePNG(readFileSync(new URL('../../driver/heart.png', import.meta.url)), 1e9);
/** With a column and two rows before the chart's first ones: a ruler and the title stand there. */
const LATTICE = {
  X: { pitch: 22, origin: 18.5, count: 22 },
  Y: { pitch: 22, origin: 16.5, count: 21 },
};

test('a box that ends inside a figure reaches over all its codes, but not over rulers', async () => {
  const model = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);
  const grown = await growOverCodes(model, chart, LATTICE, { X: [6, 14], Y: [6, 14] });
  expect(grown).toEqual({ X: [2, 19], Y: [3, 18] });
});
