import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import type { Box } from '../../geometry/axis.ts';
import { paint, WHITE } from '../testing.ts';
import { blankAround, findLargerPart } from './parted.ts';

const CELL = 20;
const BEAD: Rgb = [200, 60, 60];
const CODE: Rgb = [20, 20, 20];
const cells = { pitch: CELL, origin: 0, count: 30 };
const LATTICE = { X: cells, Y: cells };
const BOTH: Box = { X: [2, 27], Y: [2, 20] };

/** A figure in the middle of each of two grids, the second of which begins at a column; lines end where the first one does. */
const page = (secondFrom: number, hasLines = true, isChecked = false, isDotted = false) =>
  paint(30 * CELL, 30 * CELL, (x, y) => {
    const [column, row] = [Math.floor(x / CELL), Math.floor(y / CELL)];
    const isOn = (from: number, to: number) => column >= from && column <= to && row >= 2 && row <= 20;
    const isBead = (isOn(4, 8) || isOn(19, 25)) && row > 5 && row < 16;
    if (isBead) return x % CELL > 12 ? CODE : BEAD;
    const isLined = hasLines && (isOn(2, 10) || isOn(secondFrom, 27));
    if (isLined && (x % CELL === 0 || y % CELL === 0)) return [190, 190, 190];
    if (isDotted && Math.hypot((x % CELL) - 10, (y % CELL) - 10) < 2) return [236, 236, 236];
    return isChecked && (column + row) % 2 ? [238, 238, 238] : WHITE;
  });

test('of two charts with paper between them the larger one is found, without the other one’s beads', () => {
  const picture = page(14);
  const part = findLargerPart(picture, LATTICE, BOTH);
  expect(part).toEqual({ X: [14, 27], Y: [2, 20] });
  const alone = blankAround(picture, LATTICE, part as Box);
  const colourAt = (column: number) =>
    [...alone.rgb.subarray(3 * (210 * alone.w + column * CELL + 10))].slice(0, 3);
  expect([colourAt(6), colourAt(22)]).toEqual([WHITE, BEAD]);
});

test.each([
  ['on one grid', page(11)],
  ['without a grid', page(14, false)],
  ['on a checked ground', page(14, true, true)],
  ['on a grid with dots in its empty cells', page(11, true, false, true)],
])('two figures %s belong together', (_, picture) => {
  expect(findLargerPart(picture, LATTICE, BOTH)).toBeNull();
});
