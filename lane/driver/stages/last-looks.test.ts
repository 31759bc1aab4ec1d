import { expect, test } from 'vitest';
import { createContext } from '../../core/context.ts';
import { nodeHost } from '../../node/host.ts';
import type { RecognitionRun } from '../state.ts';
import { titleTotal } from './last-looks.ts';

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
  const codes = Array.from({ length: 30 }, (_, i) => (i < 20 ? 'H1' : null));
  const grid = { codes, rows: 5, loc: { cols: 6 }, isSizeDoubted: false };
  titleTotal(ctx, { grid } as unknown as RecognitionRun);
  expect(grid.isSizeDoubted).toBe(isSizeDoubted);
});
