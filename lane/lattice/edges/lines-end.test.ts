import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { createContext } from '../../core/context.ts';
import { getSessions } from '../../core/model-sessions.ts';
import type { Box } from '../../geometry/axis.ts';
import { nodeHost } from '../../node/host.ts';
import { NOWHERE } from '../mask-box.ts';
import { paint } from '../testing.ts';
import { settleWhereLinesEnd } from './lines-end.ts';

const CELL = 24;
const GRID: Box = { X: [3, 20], Y: [3, 16] };
const LATTICE = { X: { pitch: CELL, origin: 0, count: 24 }, Y: { pitch: CELL, origin: 0, count: 20 } };

/** A photographed screen's chart with a figure that touches its last row; lines are darker than its paper by `line`. */
const photograph = (line: Rgb, fadesFrom = -1) =>
  paint(24 * CELL, 20 * CELL, (x, y) => {
    const [column, row] = [Math.floor(x / CELL), Math.floor(y / CELL)];
    if (column >= 7 && column < 15 && row >= 9 && row <= 16) return [20, 20, 20];
    const isInside = column >= 3 && x <= 21 * CELL && row >= 3 && y <= 17 * CELL;
    const isLine = isInside && (x % CELL === 0 || y % CELL === 0);
    const light = 210 + 14 * Math.sin(x / 1.9 + y / 4) + 9 * Math.sin(x / 3 - y / 2.1);
    const share = isLine ? Math.min(1, Math.max(0, (column - fadesFrom) / 4)) : 0;
    return [light - share * line[0], light - share * line[1], light - share * line[2]];
  });

const GREY: Rgb = [30, 30, 30];
const YELLOW: Rgb = [0, 0, 40];
const NONE: Rgb = [0, 0, 0];

const ANYWHERE = { surest: NOWHERE, furthest: { X: [0, 23], Y: [0, 19] } satisfies Box };

test.each<[string, ReturnType<typeof photograph>, Box, Box]>([
  ['loses the paper beside them', photograph(GREY), { X: [1, 20], Y: [3, 18] }, GRID],
  ['gets the cells that were missed', photograph(GREY), { X: [5, 20], Y: [3, 15] }, GRID],
  ['also where they show in one colour only', photograph(YELLOW), { X: [5, 20], Y: [3, 18] }, GRID],
  ['stays where there are none', photograph(NONE), { X: [5, 20], Y: [2, 16] }, { X: [5, 20], Y: [2, 16] }],
  ['stays where they fade away in bright light', photograph(GREY, 5), GRID, GRID],
])('a chart whose empty cells have lines between them %s', async (_, picture, found, expected) => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  expect(await settleWhereLinesEnd(cell, picture, LATTICE, found, ANYWHERE)).toEqual(expected);
});

test('moiré neither passes for its lines beyond where it surely ends nor hides those of its own cells', async () => {
  const { cell } = await getSessions(createContext({ ...nodeHost, env: {} }));
  const end = (found: Box, sureness: { surest: Box; furthest: Box }) =>
    settleWhereLinesEnd(cell, photograph(GREY), LATTICE, found, sureness);
  const small: Box = { X: [5, 20], Y: [3, 15] };
  const furthest: Box = { ...small, Y: [3, 16] };
  expect(await end(small, { ...ANYWHERE, furthest })).toEqual(furthest);
  const large: Box = { X: [1, 20], Y: [3, 18] };
  const surest: Box = { X: [2, 20], Y: [3, 17] };
  expect(await end(large, { ...ANYWHERE, surest })).toEqual(surest);
});
