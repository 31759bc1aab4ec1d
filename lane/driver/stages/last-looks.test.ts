/*
 * Checks when the total of a title or a key casts doubt on the size of a grid. Each case builds
 * its own grid, since titleTotal and keyTotal set isSizeDoubted but never clear it.
 */
import { expect, test } from 'vitest';
import { createContext } from '../../core/context.ts';
import { nodeHost } from '../../node/host.ts';
import type { RecognitionRun } from '../state.ts';
import { keyTotal, titleTotal } from './last-looks.ts';

const gridOfTwenty = () => ({
  codes: Array.from({ length: 30 }, (_, i) => (i < 20 ? 'H1' : null)),
  rows: 5,
  loc: { cols: 6 },
  isSizeDoubted: false,
});

// Of 20 beads in 30 cells, 32 is doubted as 1.2 × 30 = 36 exceeds it, and 18 as 20 is below 21.6.
// For 2 that limit is 2.4, so the title is ignored.
test.each([
  ['as many beads as the grid has', 20, false],
  ['more: some can’t be read', 22, false],
  ['more than the grid has cells, so that some are missing', 32, true],
  ['fewer, so a key’s beads stand in the grid', 18, true],
  ['hardly any, as a title misread', 2, false],
  ['none', null, false],
])('a title that counts %s', (_, titleBeads, isSizeDoubted) => {
  const ctx = createContext({ ...nodeHost, env: {} });
  ctx.run.titleBeads = titleBeads;
  const grid = gridOfTwenty();
  titleTotal(ctx, { grid } as unknown as RecognitionRun);
  expect(grid.isSizeDoubted).toBe(isSizeDoubted);
});

// A sum of 23 asks for 22.31 beads, but only if each declared code was printed.
test.each([
  ['as many beads as the grid has', { H1: 12, A2: 8 }, ['H1', 'A2'], false],
  ['many more: the chart goes on beyond its grid', { H1: 15, A2: 8 }, ['H1', 'A2'], true],
  ['many more, of which some were misread', { H1: 15, A2: 8 }, ['H1'], false],
])('a key that counts %s', (_, declared, printed, isSizeDoubted) => {
  const grid = gridOfTwenty();
  const legend = { declared, printed: new Set(printed) };
  keyTotal(createContext(nodeHost), { grid, legend } as unknown as RecognitionRun);
  expect(grid.isSizeDoubted).toBe(isSizeDoubted);
});
