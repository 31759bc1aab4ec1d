/*
 * Checks that closeUp goes back to the uploaded file when a photograph was shrunk, by comparing
 * its cells with those cut straight from the full-size chart.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { cropCell } from '../../cells/crop.ts';
import { createContext } from '../../core/context.ts';
import { type GridGeometry, scaled } from '../../geometry/lattice.ts';
import { downscaleRGBArea } from '../../image/resample.ts';
import { nodeHost } from '../../node/host.ts';
import { decodePNG } from '../../node/png.ts';
import type { RecognitionRun } from '../state.ts';
import { closeUp } from './close-up.ts';

const file = readFileSync(new URL('../heart.png', import.meta.url));
const chart = decodePNG(file, 1e9);
const LATTICE: GridGeometry = { originX: 40, originY: 60, pitchX: 22, pitchY: 22, cols: 20, rows: 18 };

test('cells of a photograph that was shrunk are cut from it as it was taken', async () => {
  const shrunk = downscaleRGBArea(chart, Math.max(chart.w, chart.h) / 2);
  // The scale and the file belong together: closeUp needs both to find the large picture behind
  // the small one.
  const picture = { ...shrunk, scale: 0.5, file, taken: { ...shrunk, at: (x: number, y: number) => [x, y] } };
  const cell = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);
  const run = { picture, sessions: { cell } } as unknown as RecognitionRun;
  const { image, on } = await closeUp(createContext(nodeHost), run, { ...LATTICE, ...scaled(LATTICE, 0.5) });
  // First, inner and last of 360 cells. They can match exactly because the cut starts at whole
  // pixels, here 18 and 38, so nothing is resampled.
  for (const i of [0, 149, 359]) expect(cropCell(image, on, i)).toEqual(cropCell(chart, LATTICE, i));
});
