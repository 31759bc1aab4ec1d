import { expect, test } from 'vitest';
import type { Point } from '../../shell/homography.ts';
import { placePicture } from './place-picture.ts';

const point = (x: number, y: number): Point => ({ x, y });
const BOX = { width: 300, height: 300 };

/** Pictures with the corners of their charts, and where the first and third corner are shown. */
test.each<[string, { width: number; height: number }, Point[], number[]]>([
  [
    'a chart that fills its picture',
    { width: 600, height: 600 },
    [point(60, 60), point(540, 60), point(540, 540), point(60, 540)],
    [30, 30, 270, 270],
  ],
  [
    'a chart photographed on its side',
    { width: 600, height: 600 },
    [point(60, 540), point(60, 60), point(540, 60), point(540, 540)],
    [30, 30, 270, 270],
  ],
  [
    'a chart on a long screenshot',
    { width: 600, height: 9000 },
    [point(0, 4000), point(600, 4000), point(600, 4600), point(0, 4600)],
    [35, 35, 265, 265],
  ],
])('%s stands upright and large', (_, picture, chart, [left, top, right, bottom]) => {
  const toBox = placePicture(BOX, picture, chart);
  const [first, , third] = chart.map((corner) => toBox.transformPoint(corner));
  expect([first.x, first.y, third.x, third.y].map(Math.round)).toEqual([left, top, right, bottom]);
});
