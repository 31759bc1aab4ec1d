import { readFileSync } from 'node:fs';
import { createCanvas } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { cssFont, heldOutFaces } from '../../training/charts/fonts.ts';
import { pixelsOf } from '../../training/charts/pixels.ts';
import type { FloatTensor, ModelSession } from '../core/sessions.ts';
import { mean } from '../math/numeric.ts';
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

/** Reads cells whose print lies in their middle. */
const middleReader: ModelSession = {
  run: async ({ img }) => {
    const [count, , size] = img.dims;
    const isRead = (cell: number) => {
      const red = img.data.subarray(3 * cell * size * size, (3 * cell + 1) * size * size);
      const dark = [...red.keys()].filter((i) => red[i] < 0.5);
      const isOff = (place: (i: number) => number) => Math.abs(mean(dark.map(place)) + 0.5 - size / 2) > 4;
      return !isOff((i) => i % size) && !isOff((i) => Math.floor(i / size));
    };
    const scores = (classes: number): FloatTensor => ({
      data: Float32Array.from({ length: count * classes }, (_, i) =>
        i % classes === 0 && isRead(Math.floor(i / classes)) ? 9 : 0,
      ),
      dims: [count, classes],
    });
    return { letter: scores(16), num: scores(100), len: scores(2), blank: scores(2) };
  },
};

test('cells with their codes in a corner are cut around these', async () => {
  const [pitch, w, h] = [30, 360, 360];
  const rgb = new Uint8Array(3 * w * h).fill(255);
  const isPrint = (x: number, y: number) => x % pitch > 6 && x % pitch < 14 && y % pitch > 1 && y % pitch < 9;
  for (let i = 0; i < w * h; i++) if (isPrint(i % w, Math.floor(i / w))) rgb.fill(0, 3 * i, 3 * i + 3);
  const loc = { originX: pitch, originY: pitch, pitchX: pitch, pitchY: pitch, cols: 10, rows: 10 };
  const settled = await settleOrigin(middleReader, { rgb, w, h }, loc);
  expect(settled).toMatchObject({ originX: 25, originY: 20 });
});

test('codes in the corners of white cells count, too, where those on coloured ones are read already', async () => {
  const [pitch, cells] = [30, 12];
  const ctx = createCanvas(pitch * (cells + 2), pitch * (cells + 2)).getContext('2d');
  ctx.fillStyle = 'white';
  ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height);
  ctx.font = cssFont(heldOutFaces()[0], 10);
  for (let i = 0; i < cells * cells; i++) {
    const [column, row] = [i % cells, Math.floor(i / cells)];
    const isWhite = (column + row) % 2 === 0;
    ctx.fillStyle = 'black';
    ctx.fillRect(pitch * (column + 1) - 1, pitch * (row + 1) - 1, pitch + 1, pitch + 1);
    ctx.fillStyle = isWhite ? 'white' : '#cdcbd3';
    ctx.fillRect(pitch * (column + 1), pitch * (row + 1), pitch - 1, pitch - 1);
    ctx.fillStyle = 'black';
    ctx.fillText(isWhite ? 'H2' : 'C12', pitch * (column + 1) + 2, pitch * (row + 1) + 10);
  }
  const model = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);
  const loc = { originX: pitch, originY: pitch, pitchX: pitch, pitchY: pitch, cols: cells, rows: cells };
  expect(await settleOrigin(model, pixelsOf(ctx), loc)).toMatchObject({ originX: 25, originY: 20 });
});

test('codes under a spot in the bead’s colour are found', async () => {
  const [pitch, cells] = [40, 10];
  const ctx = createCanvas(pitch * (cells + 2), pitch * (cells + 2)).getContext('2d');
  ctx.fillStyle = 'white';
  ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height);
  ctx.font = cssFont(heldOutFaces()[0], 10);
  ctx.textAlign = 'center';
  for (let i = 0; i < cells * cells; i++) {
    const [x, y] = [pitch * ((i % cells) + 1.5), pitch * (Math.floor(i / cells) + 1)];
    ctx.fillStyle = '#d23c5a';
    ctx.beginPath();
    ctx.arc(x, y + 14, 11, 0, 2 * Math.PI);
    ctx.fill();
    ctx.fillStyle = 'black';
    ctx.fillText('H7', x, y + 35);
  }
  const model = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);
  const loc = { originX: pitch, originY: pitch, pitchX: pitch, pitchY: pitch, cols: cells, rows: cells };
  const settled = await settleOrigin(model, pixelsOf(ctx), loc);
  expect(settled.originX).toBe(pitch);
  expect(settled.originY).toBeGreaterThan(1.2 * pitch);
});
