import { beforeAll, expect, test } from 'vitest';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import { Random } from '../../training/charts/random.ts';
import type { Chart } from '../../training/charts/truth.ts';
import { testContext } from '../core/testing.ts';
import { calibCols } from './columns.ts';
import { calibRows } from './row-pitch.ts';

const ctx = testContext();
let chart: Chart;

beforeAll(() => {
  const random = new Random(5);
  const size = { cols: 80, rows: 90, pitch: 20, border: 0 };
  const look = chooseLook(random, heldOutFaces(), { ...size, lines: null, printed: true, legend: 'none' });
  const pattern = Int16Array.from({ length: 80 * 90 }, (_, i) => (i >> 3) % look.beads.length);
  chart = drawPage(random, look, pattern);
});

test('rows that drifted from their codes find back, and good ones stay', () => {
  const { lattice } = chart.truth;
  expect(calibRows(ctx, chart.picture, lattice)).toBe(lattice);
  const settled = calibRows(ctx, chart.picture, { ...lattice, pitchY: lattice.pitchY * 1.003 });
  expect(Math.abs(settled.pitchY - lattice.pitchY) * lattice.rows).toBeLessThan(2);
});

test('columns that drifted from their codes are placed by them', () => {
  const { lattice } = chart.truth;
  const off = { ...lattice, pitchX: lattice.pitchX * 1.006 };
  const found = calibCols(ctx, chart.picture, off);
  expect(Math.abs((found?.pitchX ?? 0) - lattice.pitchX) * lattice.cols).toBeLessThan(4);
});
