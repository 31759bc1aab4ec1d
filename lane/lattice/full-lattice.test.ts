import { expect, test } from 'vitest';
import { testContext } from '../core/testing.ts';
import type { AxisLattice, PerAxis } from '../geometry/axis.ts';
import { followClearAxis, rescueStrip } from './full-lattice.ts';
import { scanAxis } from './scan.ts';
import { paint, WHITE } from './testing.ts';

/** An empty sheet with cells of that size, below a band of print that looks like lines in every half row. */
const sheet = (width: number, height: number) =>
  paint(800, 800, (x, y) => {
    if (x % width < 2 || y % height < 2) return [150, 150, 150];
    return y < 400 && x % 40 > 8 && x % 40 < 20 && (y + 7) % 20 < 14 ? [60, 60, 60] : WHITE;
  });

test.each<[string, number, number, PerAxis<number>, PerAxis<number>]>([
  ['a sheet’s wide cells stay as they are', 40, 20, { X: 40, Y: 20 }, { X: 40, Y: 20 }],
  ['square cells whose codes halved a pitch get it back', 40, 40, { X: 40, Y: 20 }, { X: 40, Y: 40 }],
  ['so do those of which every second line was missed', 20, 20, { X: 40, Y: 20 }, { X: 20, Y: 20 }],
])('%s', (_, width, height, found, expected) => {
  const image = sheet(width, height);
  const scans = { X: scanAxis(image, 'X'), Y: scanAxis(image, 'Y') };
  const { X, Y } = rescueStrip(testContext(), image, scans, { X: [found.X, 1], Y: [found.Y, 1] });
  expect({ X: X[0], Y: Y[0] }).toEqual(expected);
});

test('wide cells that beads fill stay as they are, too', () => {
  const image = paint(800, 800, (x, y) => {
    const isCode = x % 40 > 9 && x % 40 < 31 && x % 5 < 3 && y % 20 > 5 && y % 20 < 15;
    const bead = 60 * ((Math.floor(x / 40) + 2 * Math.floor(y / 20)) % 4);
    return isCode ? WHITE : [bead, 60, 200 - bead];
  });
  const scans = { X: scanAxis(image, 'X'), Y: scanAxis(image, 'Y') };
  expect(rescueStrip(testContext(), image, scans, { X: [40, 0], Y: [20, 0] }).X[0]).toBe(40);
});

test.each<[string, AxisLattice | null, Partial<PerAxis<number>>, number]>([
  ['that shows no pitch has that of the clear one', null, { X: 1.5 }, 40],
  ['whose pitch hardly leads others does, too', [44, 3], { X: 1.5, Y: 0.4 }, 40],
  ['with a clear pitch keeps it', [44, 3], { X: 1.5, Y: 1.2 }, 44],
])('an axis %s', (_, found, leads, expected) => {
  const image = sheet(40, 40);
  const scans = { X: scanAxis(image, 'X'), Y: scanAxis(image, 'Y') };
  expect(followClearAxis(scans, { X: [40, 1], Y: found }, leads)?.Y[0]).toBe(expected);
});
