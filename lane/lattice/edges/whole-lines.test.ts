import { expect, test } from 'vitest';
import type { Box } from '../../geometry/axis.ts';
import { NOWHERE } from '../mask-box.ts';
import { paint } from '../testing.ts';
import { endAtWholeLines } from './whole-lines.ts';

const CELL = 24;
const GRID: Box = { X: [3, 20], Y: [3, 16] };
const LATTICE = { X: { pitch: CELL, origin: 0, count: 24 }, Y: { pitch: CELL, origin: 0, count: 20 } };

/** A photographed screen whose stripes are far stronger than the lines of its chart, with one of a key below that. */
const photograph = (isLined: boolean) =>
  paint(24 * CELL, 20 * CELL, (x, y) => {
    const isIn = x >= 3 * CELL && x <= 21 * CELL && y >= 3 * CELL && y <= 17 * CELL;
    const isFrame = x === 3 * CELL || x === 21 * CELL || y === 3 * CELL || y === 17 * CELL;
    const isLine = isIn && (isFrame || (isLined && (x % CELL === 0 || y % CELL === 0)));
    const isKey = y === 19 * CELL && x > 3 * CELL && x < 16 * CELL;
    const light = 200 + 25 * Math.sin(x / 1.9 + y / 2.3) - (isLine ? 10 : 0) - (isKey ? 10 : 0);
    return [light, light, light];
  });

/** A box as the boundary model sees it, sure of the grid's own cells in it, and with that score for all others. */
const found = (box: Box, other: number) => {
  const scores = (axis: 'X' | 'Y') =>
    Float32Array.from({ length: LATTICE[axis].count }, (_, i) =>
      [box, GRID].every(({ [axis]: [first, last] }) => i >= first && i <= last) ? 9 : other,
    );
  return {
    ...{ box, clearness: 1, surest: NOWHERE, furthest: box },
    scores: { X: scores('X'), Y: scores('Y') },
  };
};

const SMALL: Box = { X: [4, 20], Y: [5, 15] };
const LARGE: Box = { X: [3, 22], Y: [1, 16] };

test.each<[string, boolean, number, Box, Box]>([
  ['gets to its frame where the model hardly knows of its outer cells', false, -1, SMALL, GRID],
  ['stays without its outer cells where they surely are none', false, -5, SMALL, SMALL],
  ['gets all cells that have lines, however sure the model is', true, -5, SMALL, GRID],
  ['loses the paper beyond them', true, 1, LARGE, GRID],
])('a chart whose lines moiré hides %s', (_, isLined, other, box, expected) => {
  expect(endAtWholeLines(photograph(isLined), LATTICE, found(box, other)).box).toEqual(expected);
});

test('a box in which neither the model nor lines show a chart stays', () => {
  const unsure = { ...found(LARGE, 1), scores: { X: new Float32Array(24), Y: new Float32Array(20) } };
  const bare = paint(24 * CELL, 20 * CELL, () => [200, 200, 200]);
  expect(endAtWholeLines(bare, LATTICE, unsure).box).toEqual(LARGE);
});
