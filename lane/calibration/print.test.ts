import { beforeAll, expect, test } from 'vitest';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import { Random } from '../../training/charts/random.ts';
import type { Chart } from '../../training/charts/truth.ts';
import { testContext } from '../core/testing.ts';
import { nodeHost } from '../node/host.ts';
import { followPrint } from './follow-print.ts';
import { calibRows } from './row-pitch.ts';

const ctx = testContext();
let chart: Chart;

beforeAll(() => {
  const random = new Random(5);
  const look = chooseLook(random, heldOutFaces(), {
    ...{ cols: 80, rows: 90, pitch: 20, border: 0, lines: null, cell: 'square' },
    ...{ printed: true, inkStrength: 1, legend: 'none', screen: false },
  });
  const pattern = Int16Array.from({ length: 80 * 90 }, (_, i) => (i >> 3) % look.beads.length);
  chart = drawPage(random, look, pattern);
});

test('rows that drifted from their codes find back, and good ones stay', () => {
  const { lattice } = chart.truth;
  expect(calibRows(ctx, chart.picture, lattice)).toBe(lattice);
  const settled = calibRows(ctx, chart.picture, { ...lattice, pitchY: lattice.pitchY * 1.003 });
  expect(Math.abs(settled.pitchY - lattice.pitchY) * lattice.rows).toBeLessThan(2);
});

test.each(['X', 'Y'] as const)('a lattice that runs out of its codes along %s follows them', async (axis) => {
  const model = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);
  const { lattice } = chart.truth;
  expect(await followPrint(model, chart.picture, lattice, axis)).toBe(lattice);
  const [pitch, count] = axis === 'X' ? (['pitchX', 'cols'] as const) : (['pitchY', 'rows'] as const);
  const off = { ...lattice, [pitch]: lattice[pitch] * (1 + 0.6 / lattice[count]) };
  const found = await followPrint(model, chart.picture, off, axis);
  expect(Math.abs(found[pitch] - lattice[pitch]) * lattice[count]).toBeLessThan(0.17 * lattice[pitch]);
});
