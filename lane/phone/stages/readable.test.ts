/*
 * Checks the two ways in which a phone gives up a chart: lines that lean too much, and edge cells
 * that read as no bead. Both tests draw on one synthetic sheet. The first slants it, the second
 * puts finished reads into the run's cache. An answer of null means that the chart was given up,
 * undefined that the attempt goes on.
 */
import { expect, test } from 'vitest';
import { testContext } from '../../core/testing.ts';
import { straighten } from '../../image/straighten.ts';
import { boxKey } from '../../text/crop-readers.ts';
import { cellBox } from '../cells/print.ts';
import { testRun } from '../testing.ts';
import { requireLegible, requireStraight } from './readable.ts';

const [PITCH, CELLS] = [20, 30];
const SIZE = PITCH * CELLS;
const loc = { originX: 0, originY: 0, pitchX: PITCH, pitchY: PITCH, cols: CELLS, rows: CELLS };
/** Lines around cells in changing greys, with a stroke in each. */
const sheet = {
  w: SIZE,
  h: SIZE,
  rgb: Uint8Array.from({ length: SIZE * SIZE * 3 }, (_, i) => {
    const [x, y] = [Math.floor(i / 3) % SIZE, Math.floor(i / 3 / SIZE)];
    if (x % PITCH === 0 || y % PITCH === 0) return 60;
    if (x % PITCH === 10 && y % PITCH > 5 && y % PITCH < 15) return 0;
    // Five greys from 150 to 230: column 1 of row 0 gets 150 + (7 % 5) * 20 = 190.
    return 150 + ((Math.floor(x / PITCH) * 7 + Math.floor(y / PITCH) * 13) % 5) * 20;
  }),
};

test.each([
  ['photographed askew', 0.03, null],
  ['hardly askew', 0.004, undefined],
])('a sheet %s (lean %j) ends as %j', (_, slope, answer) => {
  // Opposite signs turn the sheet as a whole; 0.03 lies above the limit of 0.02, 0.004 well below.
  const slant = { upright: { slope, spread: 0 }, level: { slope: -slope, spread: 0 } };
  const run = testRun({ picture: straighten(sheet, slant) });
  requireStraight(testContext(), run);
  expect(run.answer).toBe(answer);
});

test.each([
  ['tell no bead', '7', null],
  ['name beads', 'A1', undefined],
])('where few cells were read, a chart whose outer ones %s (%j) ends as %j', async (_, text, answer) => {
  const run = testRun({ picture: sheet, loc });
  // Without a cell session `requireLegible` returns before it looks at any edge.
  Object.assign(run.sessions, { cell: {} });
  for (let i = 0; i < CELLS * CELLS; i++) {
    const box = cellBox(sheet, loc, { column: i % CELLS, row: Math.floor(i / CELLS) });
    if (box) run.cellReads.cache.set(boxKey(box), { text, conf: 1 });
  }
  await requireLegible(testContext(), run);
  expect(run.answer).toBe(answer);
});
