import { expect, test } from 'vitest';
import { isTilted, latticeMoved, latticeStraightened, straighten, toTaken } from './straighten.ts';
import { measureTilt } from './tilt.ts';
import type { PixelImage } from './types.ts';

const SIZE = 600;

/** Squares of 25 pixels in changing greys, with lines between them. */
const board: PixelImage = {
  w: SIZE,
  h: SIZE,
  rgb: Uint8Array.from({ length: SIZE * SIZE * 3 }, (_, i) => {
    const pixel = Math.floor(i / 3);
    const [x, y] = [pixel % SIZE, Math.floor(pixel / SIZE)];
    if (x % 25 === 0 || y % 25 === 0) return 90;
    return 150 + ((Math.floor(x / 25) * 7 + Math.floor(y / 25) * 13) % 5) * 20;
  }),
};

test('a picture whose lines run level and upright is left alone', () => {
  expect(isTilted(measureTilt(board), board)).toBe(false);
});

test('so is one whose print leans one way only, as no camera sees a sheet', () => {
  const level = { slope: 0, spread: 0 };
  const print = straighten(board, { upright: { slope: 0.015, spread: 0 }, level });
  expect(isTilted(measureTilt(print), print)).toBe(false);
});

test.each([
  { upright: { slope: 0.02, spread: 0 }, level: { slope: -0.02, spread: 0 } },
  { upright: { slope: -0.07, spread: 4e-5 }, level: { slope: 0.06, spread: -3e-5 } },
  { upright: { slope: 0.21, spread: 0 }, level: { slope: -0.21, spread: 0 } },
  { upright: { slope: 0.02, spread: 9e-4 }, level: { slope: -0.02, spread: 0 } },
])('a slant of %j is measured and undone', (slant) => {
  const photo = straighten(board, slant);
  const tilt = measureTilt(photo);
  expect(isTilted(tilt, photo)).toBe(true);
  expect(isTilted(measureTilt(straighten(photo, tilt)), photo)).toBe(false);
});

test('so is that of a chart that fills little of its picture', () => {
  const isChart = (place: number) => Math.abs(place - SIZE / 2) < SIZE / 6;
  const rgb = board.rgb.map((value, i) => {
    const pixel = Math.floor(i / 3);
    return isChart(pixel % SIZE) && isChart(Math.floor(pixel / SIZE)) ? value : 230;
  });
  const photo = straighten(
    { ...board, rgb },
    { upright: { slope: 0.05, spread: 0 }, level: { slope: -0.05, spread: 0 } },
  );
  const tilt = measureTilt(photo);
  expect(isTilted(tilt, photo)).toBe(true);
  expect(isTilted(measureTilt(straighten(photo, tilt)), photo)).toBe(false);
});

test.each([4, 5])(
  'a sheet leans as its sides do, whatever lines run around its 2/%d of the picture',
  (part) => {
    const slant = { upright: { slope: 0.08, spread: 3e-5 }, level: { slope: -0.07, spread: 0 } };
    const onSheet = toTaken(slant, board);
    const isOnMat = (x: number, y: number) => {
      const [u, v] = onSheet(x, y);
      return Math.max(Math.abs(u - SIZE / 2), Math.abs(v - SIZE / 2)) > SIZE / part;
    };
    const sheet = straighten(board, slant);
    const rgb = sheet.rgb.map((value, i) => {
      const pixel = Math.floor(i / 3);
      const [x, y] = [pixel % SIZE, Math.floor(pixel / SIZE)];
      if (!isOnMat(x, y)) return value;
      return x % 20 === 0 || y % 20 === 0 ? 100 : 40;
    });
    const tilt = measureTilt({ ...board, rgb });
    for (const name of ['upright', 'level'] as const)
      expect(Math.abs(tilt[name].slope + slant[name].slope)).toBeLessThan(0.005);
  },
);

test('a lattice moves to the picture as taken and back', () => {
  const tilt = { upright: { slope: 0.05, spread: 3e-5 }, level: { slope: -0.04, spread: 2e-5 } };
  const loc = { originX: 80, originY: 40, pitchX: 20, pitchY: 21, cols: 20, rows: 22 };
  const taken = latticeMoved(loc, toTaken(tilt, board));
  expect(Math.abs(taken.originX - loc.originX)).toBeLessThan(5);
  const back = latticeStraightened(taken, tilt, board);
  for (const name of ['originX', 'originY'] as const)
    expect(Math.abs(back[name] - loc[name])).toBeLessThan(0.5);
  for (const name of ['pitchX', 'pitchY'] as const)
    expect(Math.abs(back[name] - loc[name])).toBeLessThan(0.05);
});
