import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { areNumbers } from './numbers.ts';

const WHITE: Rgb = [255, 255, 255];
const BEADS: Rgb[] = [WHITE, [200, 60, 60], [60, 60, 200], [40, 120, 60], [240, 200, 90], [90, 90, 90]];

test.each<[string, string[], (i: number) => Rgb, boolean]>([
  ['25 to 30 on white', ['B5', 'B6', 'B7', 'B8', 'B9', 'R3'], () => WHITE, true],
  ['as many beads', ['B5', 'B6', 'B7', 'B8', 'B9', 'R3'], (i) => BEADS[i], false],
  [
    'white beads of which some were misread',
    ['H2', 'H2', 'H7', 'H2', 'H3', 'H2', 'M2', 'H2'],
    () => WHITE,
    false,
  ],
])('whether %s are numbers', (_, codes, colourOf, expected) => {
  expect(
    areNumbers(
      codes,
      codes.map((_, i) => colourOf(i)),
    ),
  ).toBe(expected);
});
