/*
 * Runs the ruler reader with a real model on drawn chart pages whose true lattice is known. The
 * tests hand sizeByRulers a lattice that is shifted, too long or too short and expect the true one
 * back, or the very same object when nothing needs correcting. They also cover a cropped picture,
 * tiny numbers, rulers that skip cells and rulers that print last digits.
 */
import { createCanvas } from '@napi-rs/canvas';
import { expect, test } from 'vitest';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import { pixelsOf } from '../../training/charts/pixels.ts';
import { Random } from '../../training/charts/random.ts';
import { drawRulers } from '../../training/charts/rulers.ts';
import type { ChartTruth } from '../../training/charts/truth.ts';
import { nodeHost } from '../node/host.ts';
import { sizeByRulers } from './size.ts';

const RULERS = { left: true, top: true, right: false, bottom: false };
const ALL_AROUND = { left: true, top: true, right: true, bottom: true };

/** A chart of 30 × 24 cells whose rulers number every cell, or every fifth. */
function chart(every: boolean, pitch = 32, rulers = RULERS) {
  // Whether a look numbers each cell is left to chance, so seeds are tried in order until one
  // fits. The loop has no other end, but the same arguments lead to the same seeds being tried.
  for (let seed = 1; ; seed++) {
    const random = new Random(seed);
    const wish = {
      cols: 30,
      rows: 24,
      pitch,
      rulers,
      printed: true,
      watermark: false,
      screen: false,
    };
    const drawn = drawPage(random, chooseLook(random, heldOutFaces(), wish));
    if ((drawn.truth.rulers.every === 1) === every) return drawn;
  }
}

const model = await nodeHost.openModel(`${nodeHost.files?.folder}/cellcnn_v32smf_full.onnx`);

// The numbers are the shift of the first column and row in cells, then the size. In the first case
// -4 with 41 columns covers cells -4 to 36, while the true ones are 0 to 29.
test.each([
  ['a table taken for cells', -4, -2, 41, 33],
  ['two columns and a row too few', 1, 0, 28, 23],
  ['a ring of cells too few', 1, 1, 28, 22],
])('rulers correct a lattice with %s', async (_, left, top, cols, rows) => {
  const { picture, truth } = chart(true);
  const { originX, originY, pitchX, pitchY } = truth.lattice;
  const wrong = {
    ...truth.lattice,
    cols,
    rows,
    originX: originX + left * pitchX,
    originY: originY + top * pitchY,
  };
  const size = { cols: 30, rows: 24, originX: expect.closeTo(originX), originY: expect.closeTo(originY) };
  expect(await sizeByRulers(model, picture, wrong)).toMatchObject({ loc: size });
  // toBe checks identity: a lattice that the rulers agree with comes back as the same object, not
  // as an equal copy.
  expect((await sizeByRulers(model, picture, truth.lattice))?.loc).toBe(truth.lattice);
});

test('a ruler counts its last cell, too, where the picture ends a hair before that does', async () => {
  const { picture, truth } = chart(true);
  const { originY, pitchY, rows } = truth.lattice;
  // One pixel row less than the lattice needs, so its lower edge lies just outside the picture.
  // The pixel data is cut to match, at three bytes per pixel.
  const h = Math.ceil(originY + rows * pitchY) - 1;
  const cut = { ...picture, h, rgb: picture.rgb.subarray(0, 3 * picture.w * h) };
  expect((await sizeByRulers(model, cut, truth.lattice))?.loc).toBe(truth.lattice);
});

test('numbers four pixels high are told by how they count', async () => {
  const { picture, truth } = chart(true, 15);
  expect(await sizeByRulers(model, picture, { ...truth.lattice, cols: 29 })).toMatchObject({
    loc: { cols: 30, rows: 24 },
  });
});

test('rulers that number some cells only tell where the grid ends if they stand all around it', async () => {
  const long = ({ lattice }: ChartTruth) => ({ ...lattice, cols: 31 });
  const beside = chart(false);
  // Rulers with gaps don't vote for the last cell themselves. The left and top ones still show the
  // beginning, as the first cell lies right after their own line, but nothing here tells the end.
  expect(await sizeByRulers(model, beside.picture, long(beside.truth))).toMatchObject({
    begins: { X: true, Y: true },
    tells: { X: false, Y: false },
  });
  const around = chart(false, 32, ALL_AROUND);
  expect(await sizeByRulers(model, around.picture, long(around.truth))).toMatchObject({
    loc: { cols: 30, rows: 24 },
    tells: { X: true, Y: true },
  });
});

test('rulers that print last digits only, with the tens further out, tell where the grid begins', async () => {
  const [cols, rows, pitch, origin] = [15, 12, 40, 100];
  const ctx = createCanvas(2 * origin + cols * pitch, 2 * origin + rows * pitch).getContext('2d');
  ctx.fillStyle = '#fff';
  ctx.fillRect(0, 0, ctx.canvas.width, ctx.canvas.height);
  const wish = { cols, rows, pitch, rulers: ALL_AROUND, rulersInside: false };
  const look = chooseLook(new Random(1), heldOutFaces(), wish);
  const tens = { numbers: 'last digits, tens outside', every: 1, depth: 2 * pitch, fontSize: 18 } as const;
  const colours = { fill: [230, 230, 230], ink: [40, 40, 40], separators: null, stripes: null } as const;
  drawRulers(ctx, look, { ...tens, ...colours }, origin, origin);
  const lattice = { cols, rows, pitchX: pitch, pitchY: pitch, originX: origin, originY: origin };
  // The first row is missing and the last one is kept, so the correction has to move the origin up
  // by one cell as well as add a row.
  const short = { ...lattice, rows: rows - 1, originY: origin + pitch };
  expect(await sizeByRulers(model, pixelsOf(ctx), short)).toMatchObject({
    loc: lattice,
    begins: { X: true, Y: true },
  });
});
