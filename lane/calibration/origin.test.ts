import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { nodeHost } from '../node/host.ts';
import { decodePNG } from '../node/png.ts';
import { settleOrigin } from './origin.ts';

const chart = decodePNG(readFileSync(new URL('../driver/heart.png', import.meta.url)), 1e9);
const lattice = { originX: 40.5, originY: 60.5, pitchX: 22, pitchY: 22, cols: 20, rows: 18 };

test.each([
  [0, 0],
  [0, -7],
  [8, 0],
])('a lattice that is %i and %i pixels off finds back to the printed codes', async (x, y) => {
  const model = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);
  const off = { ...lattice, originX: lattice.originX + x, originY: lattice.originY + y };
  const settled = await settleOrigin(model, chart, off);
  expect(Math.abs(settled.originX - lattice.originX)).toBeLessThan(4);
  expect(Math.abs(settled.originY - lattice.originY)).toBeLessThan(4);
});
