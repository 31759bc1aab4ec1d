import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { createContext } from '../../core/context.ts';
import { getSessions } from '../../core/model-sessions.ts';
import { nodeHost } from '../../node/host.ts';
import type { Box } from '../axis.ts';
import { paint } from '../testing.ts';
import { settleWhereLinesEnd } from './lines-end.ts';

const CELL = 24;
const GRID: Box = { X: [3, 20], Y: [3, 16] };
const LATTICE = { X: { pitch: CELL, origin: 0, count: 24 }, Y: { pitch: CELL, origin: 0, count: 20 } };
const BLACK: Rgb = [20, 20, 20];

/** A photographed screen's chart with a figure in it that touches the last row, and lines of some strength between its cells. */
const photograph = (line: number) =>
  paint(24 * CELL, 20 * CELL, (x, y) => {
    const [column, row] = [Math.floor(x / CELL), Math.floor(y / CELL)];
    if (column >= 7 && column < 15 && row >= 9 && row <= 16) return BLACK;
    const isInside = column >= 3 && x <= 21 * CELL && row >= 3 && y <= 17 * CELL;
    const isLine = isInside && (x % CELL === 0 || y % CELL === 0);
    const light = 210 + 14 * Math.sin(x / 1.9 + y / 4) + 9 * Math.sin(x / 3 - y / 2.1);
    return [light, light, light].map((value) => (isLine ? value - line : value)) as unknown as Rgb;
  });

test.each<[string, number, Box, Box]>([
  ['takes off paper beside it', 30, { X: [1, 20], Y: [3, 18] }, GRID],
  ['takes in cells that were missed', 30, { X: [5, 20], Y: [3, 15] }, GRID],
  ['stays where it was found without any', 0, { X: [5, 20], Y: [2, 16] }, { X: [5, 20], Y: [2, 16] }],
])(
  'where lines end between a chart’s empty cells in moiré, its lattice %s',
  async (_, line, found, expected) => {
    const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
    const settled = await settleWhereLinesEnd(cell, photograph(line), LATTICE, found);
    expect(settled).toEqual({ box: expected, isClear: line > 0 });
  },
);
