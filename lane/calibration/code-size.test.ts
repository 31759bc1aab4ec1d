import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { PixelImage } from '../image/types.ts';
import { nodeHost } from '../node/host.ts';
import { decodePNG } from '../node/png.ts';
import { focusOnCodes } from './code-size.ts';

const chart = decodePNG(readFileSync(new URL('../driver/heart.png', import.meta.url)), 1e9);
const lattice = { originX: 40, originY: 60, pitchX: 22, pitchY: 22, cols: 20, rows: 18 };

/** The same chart with cells twice as large, but codes of the same size in their middle. */
function withSmallCodes(): PixelImage {
  const { originX, originY, pitchX: pitch, cols, rows } = lattice;
  const [w, h] = [2 * pitch * cols, 2 * pitch * rows];
  const rgb = new Uint8Array(3 * w * h);
  const inside = (place: number) =>
    Math.floor(place / (2 * pitch)) * pitch +
    Math.max(2, Math.min(pitch - 3, (place % (2 * pitch)) - pitch / 2));
  for (let y = 0; y < h; y++) {
    for (let x = 0; x < w; x++) {
      const from = 3 * ((originY + inside(y)) * chart.w + originX + inside(x));
      rgb.set(chart.rgb.subarray(from, from + 3), 3 * (y * w + x));
    }
  }
  return { rgb, w, h };
}

test('codes that fill a small part of their cells are read from there, others from whole cells', async () => {
  const model = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);
  const sparse = { ...lattice, originX: 0, originY: 0, pitchX: 44, pitchY: 44 };
  expect((await focusOnCodes(model, withSmallCodes(), sparse)).codeMargin).toBeGreaterThan(0.1);
  expect(await focusOnCodes(model, chart, lattice)).toEqual(lattice);
});
