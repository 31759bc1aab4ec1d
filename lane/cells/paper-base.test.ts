import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { estimatePaperBase } from './paper-base.ts';

const W = 400;
const H = 400;

/** A page of 400 × 400 with a grid of 200 × 200 in its middle; a colour for each side of the page. */
function page(colourAt: (x: number, y: number) => Rgb) {
  const rgb = Uint8Array.from({ length: W * H * 3 }, (_, i) => {
    const pixel = Math.floor(i / 3);
    return colourAt(pixel % W, Math.floor(pixel / W))[i % 3];
  });
  const loc = { originX: 100, originY: 100, pitchX: 20, pitchY: 20, cols: 10, rows: 10 };
  return { rgb, loc };
}

test('the margin farthest from white tells the paper’s colour', () => {
  const { rgb, loc } = page((x) => (x > 300 ? [240, 200, 220] : [255, 255, 255]));
  expect(estimatePaperBase({ rgb, w: W, h: H }, loc)).toEqual({ base: [240, 200, 220], p10: 105, ink: 1 });
});

test('a few dark pixels on white paper change neither its colour nor its darkness', () => {
  const { rgb, loc } = page((x, y) => (x % 35 === 0 && y % 35 === 0 ? [0, 0, 0] : [250, 250, 250]));
  expect(estimatePaperBase({ rgb, w: W, h: H }, loc)).toEqual({
    base: [250, 250, 250],
    p10: 15,
    ink: expect.closeTo(0.046, 3),
  });
});

test('a grid that fills the page leaves no paper to measure', () => {
  const { rgb } = page(() => [255, 255, 255]);
  const loc = { originX: 0, originY: -3, pitchX: 20, pitchY: 20, cols: 20, rows: 20 };
  expect(estimatePaperBase({ rgb, w: W, h: H }, loc)).toBeNull();
});
