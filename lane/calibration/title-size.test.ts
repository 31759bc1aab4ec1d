import { expect, test } from 'vitest';
import { heldOutFaces } from '../../training/charts/fonts.ts';
import { chooseLook } from '../../training/charts/look.ts';
import { drawPage } from '../../training/charts/page.ts';
import { Random } from '../../training/charts/random.ts';
import { createContext } from '../core/context.ts';
import { nodeHost } from '../node/host.ts';
import { declaredIn, readTitle } from '../text/read-title.ts';
import { specOf } from '../text/title.ts';
import { understand } from '../text/title-glyphs.ts';
import { sizedAs } from './title-size.ts';

function titledChart() {
  for (let seed = 1; ; seed++) {
    const random = new Random(seed);
    const wish = { cols: 30, rows: 24, pitch: 32, title: true, watermark: false, screen: false };
    const drawn = drawPage(random, chooseLook(random, heldOutFaces(), wish));
    if (drawn.truth.title?.text.includes('30×24')) return drawn;
  }
}

test('a title says how many of the cells found are the grid’s', async () => {
  const { picture, truth } = titledChart();
  const { originX, originY, pitchY } = truth.lattice;
  const wrong = { ...truth.lattice, cols: 31, rows: 26, originY: originY - pitchY };
  const size = { cols: 30, rows: 24, originX: expect.closeTo(originX), originY: expect.closeTo(originY) };
  const ctx = createContext({ ...nodeHost, env: {} });
  const title = { cols: 30, rows: 24, total: truth.title?.total ?? null };
  expect(await readTitle(ctx, picture, wrong, false)).toMatchObject(title);
  expect(sizedAs(picture, wrong, title)).toMatchObject(size);
  expect(sizedAs(picture, truth.lattice, title)).toBeNull();
});

test('a figure whose empty cells nothing shows lies in their middle, not at its key', () => {
  const white = new Uint8Array(3 * 600 * 600).fill(255);
  const fill = (left: number, top: number, w: number, h: number) => {
    for (let y = top; y < top + h; y++) white.fill(60, 3 * (600 * y + left), 3 * (600 * y + left + w));
  };
  for (let x = 0; x < 6; x++) for (let y = 0; y < 6; y++) fill(200 + 30 * x, 200 + 30 * y, 26, 26);
  for (let x = 0; x < 20; x++) fill(30 * x, 470, 26, 26);
  const figure = { originX: 198, originY: 198, pitchX: 30, pitchY: 30, cols: 6, rows: 6 };
  const whole = sizedAs({ rgb: white, w: 600, h: 600 }, figure, { cols: 10, rows: 12 });
  expect(whole).toMatchObject({ originX: 138, originY: 108, cols: 10, rows: 12 });
});

test('on a photograph a grid has its size where the boundary model sees most of it, also when that sees too little', () => {
  const white = new Uint8Array(3 * 600 * 600).fill(255);
  const seen = (scores: number[]) => ({ origin: 30, pitch: 30, scores: Float32Array.from(scores) });
  const lineScores = {
    X: seen([-9, -9, -5, -1, 4, 8, 9, 9, 9, 9, 8, 6, -3, -9, -9]),
    Y: seen([-9, -8, -6, 5, 9, 9, 9, 9, 9, 9, 9, 9, -1, -2, -7, -9]),
  };
  const found = { originX: 151, originY: 119, pitchX: 30, pitchY: 30, cols: 8, rows: 9, lineScores };
  const whole = sizedAs({ rgb: white, w: 600, h: 600 }, found, { cols: 9, rows: 11 });
  expect(whole).toMatchObject({ originX: 121, originY: 119, cols: 9, rows: 11 });
});

test.each([
  ['[40x52/12色/共1986颗]', { cols: 40, rows: 52, colors: 12, total: 1986 }],
  ['豆子 1750颗', { cols: null, rows: null, colors: null, total: 1750 }],
  ['29×328色共551颗', { cols: 29, rows: 32, colors: 8, total: 551 }],
  ['20×1015色共150颗', null],
  ['12 x 300 共 900 颗', null],
  ['10×10 共 101 颗', null],
  ['2026-07-10 48×48', null],
])('the title %s', (text, spec) => {
  expect(specOf(text)).toEqual(spec);
});

test.each([
  ['48@48115@@@2304@@', { cols: 48, rows: 48, colors: 15, total: 2304 }],
  ['40@52@12@@@1986@@', { cols: 40, rows: 52, colors: 12, total: 1986 }],
  ['40@52@12@@@2086@@', null],
  ['1@2@3@4@5@6@7@', null],
])('the digits of a title with marks between them: %s', (text, size) => {
  const read = understand(text);
  if (size) expect(read).toMatchObject(size);
  else expect(read).toBeNull();
});

test.each([
  ['48×40 12色 共 900 颗', [48, 40]],
  ['拼豆图纸 30-24', [30, 24]],
  ['2026-07-10 48×48', [48, 48]],
  ['30×2412色 共 500 颗', [30, 24]],
  ['[30x24112色/共500颗]', [30, 24]],
  ['130x24/12色/共500颗】', [30, 24]],
  ['3024 12色', [30, 24]],
  ['30:24 2色 共 380 颗', [30, 24]],
  ['3lx24/4色/共124', [31, 24]],
  ['302410色共265号', [30, 24]],
  ['30×2410年共265', [30, 24]],
  ['30.248色共213题', [30, 24]],
  ['Size: 30 x 24 beads (7.8 x 6.2 cm)', [30, 24]],
  ['30×24cm', null],
  ['3024 颗', null],
  ['28 29 3024', null],
  ['3024C13C13', null],
  ['12-23 发布', null],
  ['30:23', null],
  ['33 32 31|26|29|28|27 26 25', null],
  ['×248 ×2 ×61 ×5', null],
  ['A12 ×23', null],
  ['30颗 24颗 3颗', null],
  ['12 ×67', null],
])('the line "%s" above a chart of about 30 × 24 cells', (text, size) => {
  const declared = declaredIn(text, { cols: 31, rows: 24 });
  expect(declared && [declared.cols, declared.rows]).toEqual(size);
});
