import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { heldOutFaces } from '../../../training/charts/fonts.ts';
import { chooseLook } from '../../../training/charts/look.ts';
import { drawPage } from '../../../training/charts/page.ts';
import { Random } from '../../../training/charts/random.ts';
import type { Box } from '../../geometry/axis.ts';
import { gridOf } from '../../geometry/lattice.ts';
import type { PixelImage } from '../../image/types.ts';
import { nodeHost } from '../../node/host.ts';
import { decodePNG } from '../../node/png.ts';
import { growOverCodes, keepCodes } from './printed-codes.ts';

const chart = decodePNG(readFileSync(new URL('../../driver/heart.png', import.meta.url)), 1e9);
/** With a column and two rows before the chart's first ones: a ruler and the title stand there. */
const LATTICE = {
  X: { pitch: 22, origin: 18.5, count: 22 },
  Y: { pitch: 22, origin: 16.5, count: 21 },
};

/** The same chart, saved without a ground: picture viewers lay grey checks behind it. */
const checked: PixelImage = {
  ...chart,
  rgb: chart.rgb.map((value, i) => {
    const [x, y] = [Math.floor(i / 3) % chart.w, Math.floor(i / 3 / chart.w)];
    return value > 250 && (Math.floor(x / 8) + Math.floor(y / 8)) % 2 ? 205 : value;
  }),
};

const model = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);

test.each([
  ['', chart],
  [', nor over a checked ground', checked],
])('a box that ends inside a figure reaches over all its codes, but not over rulers%s', async (_, image) => {
  const grown = await growOverCodes(model, image, LATTICE, { X: [6, 14], Y: [6, 14] });
  expect(grown).toEqual({ X: [2, 19], Y: [3, 18] });
});

test('parts of a figure that lie beyond others come back with these', async () => {
  const whole: Box = { X: [2, 19], Y: [3, 18] };
  // Between the two halves of the heart's top there are no beads.
  const middle: Box = { X: [10, 11], Y: [5, 18] };
  expect(await keepCodes(model, chart, LATTICE, whole, middle)).toEqual(whole);
});

test('a ruler of which single digits look empty and other numbers like codes is no line of beads', async () => {
  const random = new Random(10);
  const look = chooseLook(random, heldOutFaces(), {
    ...{ cols: 40, rows: 24, pitch: 26, border: 0, legend: 'none', title: false },
    ...{ rulers: { left: true, top: true, right: true, bottom: true }, rulersInside: false },
    ...{ printed: true, inkStrength: 1, watermark: false, screen: false },
  });
  const { picture, truth } = drawPage(random, look);
  const { X, Y } = gridOf(truth.lattice);
  const withRulers = {
    X: { ...X, origin: X.origin - X.pitch, count: X.count + 2 },
    Y: { ...Y, origin: Y.origin - Y.pitch, count: Y.count + 2 },
  };
  const box: Box = { X: [1, 40], Y: [1, 24] };
  expect(await growOverCodes(model, picture, withRulers, box)).toEqual(box);
});
