import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { paint } from '../testing.ts';
import { liesOnLines } from './on-lines.ts';

const PITCH = 24;
const BEADS: Rgb[] = [
  [200, 60, 60],
  [60, 60, 200],
  [240, 200, 90],
];

/** Beads side by side without lines or empty cells, each with print in its lower right corner. */
const picture = paint(12 * PITCH, 12 * PITCH, (x, y) => {
  const isPrint = x % PITCH > 13 && x % PITCH < 22 && y % PITCH > 14 && y % PITCH < 20 && x % 3 === 0;
  return isPrint ? [255, 255, 255] : BEADS[(Math.floor(x / PITCH) + 2 * Math.floor(y / PITCH)) % 3];
});

test.each([
  ['between beads', PITCH, 0, true],
  ['through their middle', PITCH, PITCH / 2, false],
  ['twice as often as there are beads', PITCH / 2, 0, false],
])('whether lines that run %s are the chart’s', (_, pitch, origin, expected) => {
  const cells = Math.floor((12 * PITCH - origin) / pitch);
  const lattice = {
    originX: origin,
    originY: origin,
    pitchX: pitch,
    pitchY: pitch,
    cols: cells,
    rows: cells,
  };
  expect(liesOnLines(picture, lattice)).toBe(expected);
});
