/*
 * Takes generated charts of each legend kind, clean and photographed, through readPrint and then
 * readKey, and compares the quantity read for each code with the chart's own truth.
 */
import { expect, test } from 'vitest';
import { LEGEND_KINDS, type LegendWay, legendCharts } from '../../../training/charts/legend-charts.ts';
import type { ChartTruth } from '../../../training/charts/truth.ts';
import { nodeHost } from '../../node/host.ts';
import { readKey, readPrint } from './read-key.ts';

const model = await nodeHost.openModel('lane/models/legend_line_v1.onnx');

const countsOf = ({ codes }: ChartTruth) => {
  const counts = new Map<string, number>();
  // Falsy codes are left out; A, B, A gives A 2 and B 1.
  for (const code of codes) if (code) counts.set(code, (counts.get(code) ?? 0) + 1);
  return counts;
};

test.each(LEGEND_KINDS.flatMap((kind) => [[kind, 'clean'] as const, [kind, 'photographed'] as const]))(
  'a key with %s is read, %s',
  async (kind, way: LegendWay) => {
    const [{ picture, truth }] = legendCharts(kind, way, 1, 1);
    const read = await readKey(model, await readPrint(model, picture, truth.lattice), countsOf(truth));
    // Keyed by code, so the order of entries doesn't matter, but a missing or extra code fails
    // even when its quantity is null.
    const quantities = (entries: readonly { code: string; quantity: number | null }[]) =>
      Object.fromEntries(entries.map(({ code, quantity }) => [code, quantity]));
    // Where no count is printed null is expected, although readKey is given the grid's counts.
    const printed = truth.legend.map(({ code, count, counted }) => ({
      code,
      quantity: counted ? count : null,
    }));
    expect(quantities(read)).toEqual(quantities(printed));
  },
);
