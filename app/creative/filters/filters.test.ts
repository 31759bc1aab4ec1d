/*
 * Checks the pure picture functions on small made-up pictures, without worker, canvas or page.
 * Lines and greys are compared as single grey values, clusters by their slots and centres.
 */
import { expect, test } from 'vitest';
import { clusterColours, NO_SLOT } from './cluster.ts';
import { drawGreys, drawLines } from './tones.ts';

type Rgba = [number, number, number, number];
const WHITE: Rgba = [255, 255, 255, 255];
const BLACK: Rgba = [0, 0, 0, 255];
/**
 * Alpha 49 lies just under `LEAST_ALPHA`; the strong red would show up if such a pixel were
 * counted.
 */
const NOTHING: Rgba = [200, 0, 0, 49];

function picture(width: number, height: number, colourAt: (x: number, y: number) => Rgba) {
  const data = new Uint8ClampedArray(width * height * 4);
  for (let pixel = 0; pixel < width * height; pixel++) {
    data.set(colourAt(pixel % width, Math.floor(pixel / width)), pixel * 4);
  }
  return { width, height, data };
}
/**
 * Red alone is enough, since `greyPixels` writes one value to all three channels.
 */
const greys = (pixels: Uint8ClampedArray) => [...pixels].filter((_, at) => at % 4 === 0);

const USUAL = { sigma: 1.4, tau: 0.98, eps: 0.01 };

test('lines are drawn where a picture turns dark, across and down, and transparent parts are paper', () => {
  const flat = (colour: Rgba) =>
    greys(
      drawLines(
        picture(20, 10, () => colour),
        USUAL,
      ),
    )[105];
  // On a flat picture both blurs equal the grey itself. White leaves 1 - 0.98 = 0.02, above `eps`,
  // so paper. Black leaves 0, which is 0.01 below `eps`: 255 * (1 + tanh(-2)) / 2 is about 4.6,
  // stored as 5.
  expect([flat(WHITE), flat(BLACK), flat(NOTHING)]).toEqual([255, 5, 255]);
  const bar = picture(30, 20, (x, y) => (x >= 14 && x < 16 && y >= 5 ? BLACK : WHITE));
  const drawn = greys(drawLines(bar, USUAL));
  const at = (x: number, y: number) => drawn[y * 30 + x];
  expect([at(14, 12) < 50, at(5, 12), at(14, 1)]).toEqual([true, 255, 255]);
});

test('greys take contrast and brightness, within limits', () => {
  const grey = (colour: Rgba, contrast: number, bright: number) =>
    greys(
      drawGreys(
        picture(1, 1, () => colour),
        { contrast, bright },
      ),
    )[0];
  // 200 * 1.5 - 20 = 280, which the clamped array holds at 255.
  expect(grey([200, 200, 200, 255], 1.5, -20)).toBe(255);
  expect(grey([100, 100, 100, 255], 0.5, 10)).toBe(60);
  expect(grey(NOTHING, 1, 0)).toBe(244);
});

test('a picture falls into its main colours, darkest first, the same with each seed', () => {
  const colours: Rgba[] = [[250, 240, 60, 255], [20, 30, 90, 255], NOTHING, [200, 40, 40, 255]];
  const stripes = picture(100, 80, (x, y) => {
    const [red, green, blue, alpha] = colours[Math.floor(x / 25)];
    // Red varies by 0 to 2 down each stripe, so the dark centre's mean is 20 + 1 = 21.
    return [red + (y % 3), green, blue, alpha];
  });
  for (const seed of [1, 2, 3]) {
    const { slots, centres } = clusterColours(stripes, { colours: 3, rounds: 20, leastDistance: 0, seed });
    expect([0, 25, 50, 75].map((x) => slots[x])).toEqual([2, 0, NO_SLOT, 1]);
    expect(centres[0]).toEqual([21, 30, 90]);
  }
  // Reds from 240 to 243 are so alike that `leastDistance` leaves one of the 24 centres.
  const plain = picture(60, 60, (x, y) => [240 + ((x * y) % 4), 200, 60, 255]);
  expect(clusterColours(plain, { colours: 24, rounds: 15, leastDistance: 10, seed: 1 }).centres).toHaveLength(
    1,
  );
  // More pixels than `MOST_SAMPLES`, so the seed decides the samples as well as the starts.
  const noise = picture(90, 90, (x, y) => [(x * 37) % 256, (y * 59) % 256, (x * y) % 256, 255]);
  const divide = (seed: number | null) =>
    clusterColours(noise, { colours: 16, rounds: 15, leastDistance: 10, seed }).centres;
  expect(divide(7)).toEqual(divide(7));
  expect(divide(null)).not.toEqual(divide(null));
  expect(
    clusterColours(
      picture(2, 2, () => NOTHING),
      { colours: 4, rounds: 9, leastDistance: 0, seed: 1 },
    ).centres,
  ).toEqual([]);
});
