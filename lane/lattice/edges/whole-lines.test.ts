import { expect, test } from 'vitest';
import type { Box } from '../../geometry/axis.ts';
import { NOWHERE } from '../mask-box.ts';
import { paint } from '../testing.ts';
import { growToWholeLines } from './whole-lines.ts';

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

const found = (box: Box, outside: number) => {
  const scores = (count: number, [first, last]: Box['X']) =>
    Float32Array.from({ length: count }, (_, i) => (i >= first && i <= last ? 9 : outside));
  return {
    ...{ box, clearness: 1, surest: NOWHERE, furthest: box },
    scores: { X: scores(24, box.X), Y: scores(20, box.Y) },
  };
};

test.each<[string, boolean, number, Box]>([
  ['gets to its frame where the model hardly knows of its outer cells', false, -1, GRID],
  ['stays without its outer cells where they surely are none', false, -5, { X: [4, 20], Y: [5, 15] }],
  ['gets all cells that have lines, however sure the model is', true, -5, GRID],
])('a chart whose lines moiré hides %s', (_, isLined, outside, expected) => {
  const grown = growToWholeLines(photograph(isLined), LATTICE, found({ X: [4, 20], Y: [5, 15] }, outside));
  expect(grown.box).toEqual(expected);
});
