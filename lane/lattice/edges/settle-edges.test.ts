import { expect, test } from 'vitest';
import { createContext } from '../../core/context.ts';
import { getSessions } from '../../core/model-sessions.ts';
import type { Box } from '../../geometry/axis.ts';
import { nodeHost } from '../../node/host.ts';
import { NOWHERE } from '../mask-box.ts';
import { paint, WHITE } from '../testing.ts';
import { settleEdges } from './settle-edges.ts';

const CELL = 24;
const cells = { pitch: CELL, origin: 0, count: 24 };
const GRID: Box = { X: [3, 20], Y: [3, 20] };

/** A grid whose first two columns have no line between them, as a heading that is two cells wide. */
const sheet = paint(24 * CELL, 24 * CELL, (x, y) => {
  const isInside = x >= 3 * CELL && x <= 21 * CELL && y >= 3 * CELL && y <= 21 * CELL;
  const isUpright = x % CELL === 0 && x !== 4 * CELL;
  return isInside && (isUpright || y % CELL === 0) ? [190, 190, 190] : WHITE;
});

test.each<[string, Box, number]>([
  ['goes', NOWHERE, 5],
  ['stays where the boundary model is sure of its cells', GRID, 3],
])('what looks like a heading on a photograph %s', async (_, surest, first) => {
  const ctx = createContext({ ...nodeHost, env: {} });
  const { cell } = await getSessions(ctx);
  const chart = { ctx, cell, image: sheet, isPhoto: true, isFitted: false };
  const seen = { clearness: 1, surest, furthest: GRID };
  const { box } = await settleEdges(chart, { X: cells, Y: cells }, GRID, seen);
  expect(box).toEqual({ ...GRID, X: [first, 20] });
});
