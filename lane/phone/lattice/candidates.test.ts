import { expect, test } from 'vitest';
import { snapAxis } from '../stages/refine-lattice.ts';
import { testRun } from '../testing.ts';
import { deduced } from './candidates.ts';

const candidatesFor = (cols: number, rows: number, sum: number, title = testRun().title) =>
  deduced({
    loc: { originX: 0, originY: 0, pitchX: 10, pitchY: 10, cols, rows },
    key: { ...testRun().key, sum },
    title,
  }).list;

test('a lattice with far more cells than beads may have been found at half its pitch', () => {
  const repaired = candidatesFor(101, 80, 5000).filter(({ tag }) => tag.startsWith('倍修'));
  expect(repaired).toMatchObject([{ tag: '倍修Y', cols: 101, rows: 40, pitchX: 10, pitchY: 20 }]);
});

test('a figure with much empty paper around it doesn’t double the pitch of the title’s lattice', () => {
  const title = { cols: 50, rows: 49, colors: 8, total: 900 };
  const named = candidatesFor(50, 50, 900, title).find(({ tag }) => tag === '标题');
  expect(named).toMatchObject({ cols: 50, rows: 49, pitchX: 10, mayShift: false });
});

test('an origin goes to the nearest line, unless it is on it', () => {
  expect(snapAxis(20.9, 3.2, 12)).toBeCloseTo(15.2);
  expect(snapAxis(15.6, 3.2, 12)).toBe(15.6);
});
