/*
 * Tests the readers of printed quantities in two ways. Drawn charts, whose true counts are known,
 * go through the strip search and a real digit model, and the sure readings are compared with the
 * truth. The capsule reader instead gets a flat picture and a fake model that records its input,
 * which pins down which chips are handed over and how their pixels are laid out.
 */
import { expect, test } from 'vitest';
import { legendCharts } from '../../../training/charts/legend-charts.ts';
import type { LegendKind } from '../../../training/charts/look.ts';
import type { Rgb } from '../../colour/lab.ts';
import { MARD } from '../../colour/mard.ts';
import type { FloatTensor } from '../../core/sessions.ts';
import { testContext } from '../../core/testing.ts';
import { nodeHost } from '../../node/host.ts';
import { readCodedStrip } from './bottom-strip.ts';
import { readCapsuleQuantities } from './capsules.ts';
import { type ChipStrip, chipStripFind } from './find-strip.ts';
import { numberOf } from './quantity.ts';
import { readQuantitiesUnder } from './white-band.ts';

const ctx = testContext();
const digit = await nodeHost.openModel('lane/models/cellcnn_chipdigit_v4.onnx');

/**
 * Takes the first chart in which the search finds as many chips as the legend has entries, and
 * more than 8, so that a failure here is one of reading. Throws when there is none, rather than
 * let the test pass on nothing.
 */
function chartWith(kind: LegendKind) {
  for (const { picture, truth } of legendCharts(kind, 'clean', 8, 36)) {
    const strip = chipStripFind(ctx, picture, truth.lattice);
    if (strip?.chipCount === truth.legend.length && strip.chipCount > 8) {
      return { picture, strip, counts: new Map(truth.legend.map(({ code, count }) => [code, count])) };
    }
  }
  throw new Error(`no chart with ${kind}`);
}

type Found = { code: string; digits: { digit: number; sure: number }[] | null };

test.each<[LegendKind, (chart: ReturnType<typeof chartWith>) => Promise<Found[]>]>([
  [
    'chip-band',
    ({ picture, strip }) => readQuantitiesUnder(ctx, picture, strip, { band: digit, line: null }, []),
  ],
  [
    'chip-beside',
    async ({ picture, strip, counts }) =>
      (await readCodedStrip(ctx, picture, strip, { code: null, digit }, counts)).chips,
  ],
])('quantities printed as on %s are read', async (kind, read) => {
  const chart = chartWith(kind);
  const found = (await read(chart)).filter(({ digits }) => digits?.every(({ sure }) => sure >= 0.75));
  // The loop below would pass with no readings at all, so over half of the codes must be read
  // surely.
  expect(found.length).toBeGreaterThan(0.5 * chart.counts.size);
  // The code stands on both sides only so that a failed comparison shows which chip it was.
  for (const { code, digits } of found)
    expect([code, numberOf(digits ?? [])]).toEqual([code, chart.counts.get(code)]);
});

/** Says "no digit here" for hundreds and tens, and 7 for units. */
function oneDigit({ dims: [chips] }: FloatTensor): Record<string, FloatTensor> {
  // The best class scores 9 and the others 0, which a softmax over 10 classes turns into about
  // 0.999. Class 10, the eleventh, means "no digit"; units have no such class.
  const scores = (classes: number, best: number) => ({
    data: Float32Array.from({ length: chips * classes }, (_, i) => Number(i % classes === best) * 9),
    dims: [chips, classes],
  });
  return { q0: scores(11, 10), q1: scores(11, 10), q2: scores(10, 7) };
}

test('low chips are handed over whole, pixel by pixel in their own colour; higher ones are cut into digits', async () => {
  const colour = MARD.get('F5') as Rgb;
  const rgb = new Uint8Array(100 * 60 * 3).map((_, i) => colour[i % 3]);
  const row = (by0: number, by1: number): ChipStrip['rows'][number] => ({ by0, by1, chips: [[10, 60, 0]] });
  // The rows differ by one pixel in height, 20 against 21 from `by0` to `by1`, and so lie on
  // either side of the limit. With `digit` null the higher one yields no reading.
  const strip = { rows: [row(0, 20), row(30, 51)], chipCount: 2, medTextH: 8 };
  const seen: FloatTensor[] = [];
  const whole = {
    run: async ({ img }: Record<string, FloatTensor>) => {
      seen.push(img);
      return oneDigit(img);
    },
  };
  const read = await readCapsuleQuantities(ctx, { rgb, w: 100, h: 60 }, strip, { digit: null, whole });
  expect(read).toMatchObject([{ by: 'whole', digits: [{ digit: 7 }] }]);
  expect(seen[0].dims).toEqual([1, 3, 64, 64]);
  // Red, green and blue of the first pixel come one after another, although `dims` names the
  // channels first; data laid out plane by plane would start with three reds.
  expect([...seen[0].data.subarray(0, 3)].map((share) => Math.round(share * 255))).toEqual(colour);
});
