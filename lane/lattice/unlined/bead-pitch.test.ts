import { expect, test } from 'vitest';
import { testCharts } from '../../../training/charts/test-charts.ts';
import { fold } from '../../math/numeric.ts';
import { paint, WHITE } from '../testing.ts';
import { findByBeads } from './bead-pitch.ts';

test('the edges of beads alone tell the pitch and place of a lattice, whatever is printed on them', () => {
  for (const { picture, truth } of testCharts(2, 'drifting print')) {
    const { pitchX, originX, originY } = truth.lattice;
    const found = findByBeads(picture);
    expect(found?.X).toEqual([expect.closeTo(pitchX, 1), expect.closeTo(fold(originX, pitchX), 0)]);
    expect(found?.Y).toEqual([expect.closeTo(pitchX, 1), expect.closeTo(fold(originY, pitchX), 0)]);
  }
});

test('a few large beads on an unlined plate tell their pitch, too', () => {
  const [cell, left, top] = [64, 90, 250];
  const figure = ['.ab.b', 'bacca', 'cabba', '.bc.a'];
  const shades = { a: 90, b: 140, c: 190 };
  const plate = paint(1080, 1400, (x, y) => {
    const bead = figure[Math.floor((y - top) / cell)]?.[Math.floor((x - left) / cell)];
    const light = shades[bead as 'a'] ?? 225;
    return [light, light, light];
  });
  const found = findByBeads(plate);
  expect(found?.X).toEqual([expect.closeTo(cell, 0), expect.closeTo(left % cell, 0)]);
  expect(found?.Y).toEqual([expect.closeTo(cell, 0), expect.closeTo(top % cell, 0)]);
});

test('a page of text has no beads', () => {
  const text = paint(600, 600, (x, y) => (y % 30 < 14 && (x * 7 + y * 3) % 31 < 9 ? [30, 30, 30] : WHITE));
  expect(findByBeads(text)).toBeNull();
});
