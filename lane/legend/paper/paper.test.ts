/*
 * Made-up pages of grey light test the paper's measured slope and the light it gives at the grid's
 * middle.
 */
import { expect, test } from 'vitest';
import { isFlat, lightAround, measurePaper } from './paper.ts';

const [w, h] = [300, 300];
const grid = { x0: 100, x1: 199, y0: 100, y1: 199 };

/** A page whose paper's red, green and blue are as bright as told for each place. */
const page = (light: (x: number, y: number) => number) => ({
  rgb: Uint8Array.from({ length: 3 * w * h }, (_, i) => {
    // Three bytes in a row share a pixel, so its channels are equal.
    const pixel = Math.floor(i / 3);
    return light(pixel % w, Math.floor(pixel / w));
  }),
  w,
  h,
});

test.each([
  ['a screen with two grounds is evenly lit', (x: number) => (x < 170 ? 240 : 220), true],
  ['a sheet beside a lamp is not', (x: number, y: number) => 240 - x / 6 + ((x * y) % 3), false],
])('%s', (_, light, flat) => {
  const paper = measurePaper(page(light), grid);
  // Paper that is null fails too; 240 on each channel adds up to 720, still below white.
  expect(paper && isFlat(paper)).toBe(flat);
});

test('paper beside a grid tells what light leaves of white in its middle', () => {
  const [red] = lightAround(
    page((x, y) => 240 - x / 6 + ((x * y) % 3)),
    grid,
  );
  // The grid's middle is at 149.5, where about 215 of 255 is left, or 0.84.
  expect(red).toBeCloseTo((240 - 150 / 6) / 255, 1);
});
