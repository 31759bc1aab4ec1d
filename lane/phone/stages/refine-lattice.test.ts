/*
 * Checks that `refineLattice` takes rulers off a lattice, or shifts it by a row, until it covers
 * just the beads. Each case starts from another wrong lattice over the same page, with the cells'
 * reads cached beforehand.
 */
import { expect, test } from 'vitest';
import { testContext } from '../../core/testing.ts';
import { boxKey } from '../../text/crop-readers.ts';
import { cellBox } from '../cells/print.ts';
import { testRun } from '../testing.ts';
import { refineLattice } from './refine-lattice.ts';

const PITCH = 20;
const COLS = 14;
/** Rows of the page: numbers, beads, numbers again. */
const PAGE = ['ruler', ...new Array<'beads'>(10).fill('beads'), 'ruler'];
const lattice = { originX: 0, originY: 0, pitchX: PITCH, pitchY: PITCH, cols: COLS, rows: PAGE.length };

/** A page with something printed in every cell, of which the cell model reads the beads. */
function pageWith(firstRow: number, rows: number) {
  const [w, h] = [COLS * PITCH, PAGE.length * PITCH];
  // A dark stroke runs through each cell, so ruler cells count as written though their text is
  // empty.
  const rgb = Uint8Array.from({ length: w * h * 3 }, (_, i) => (Math.floor(i / 3) % PITCH === 10 ? 0 : 255));
  const picture = { rgb, w, h };
  // `beads` has to be non-null, even if empty: then a line of print without codes passes for a
  // ruler without its numbers being read.
  const run = testRun({ picture, key: { ...testRun().key, codes: new Set(['A1']) }, beads: new Map() });
  Object.assign(run.sessions, { cell: {}, ppRec: {} });
  for (const [row, shows] of PAGE.entries()) {
    for (let column = 0; column < COLS; column++) {
      const box = cellBox(picture, lattice, { column, row });
      const text = shows === 'beads' ? 'A1' : '';
      // Starting lattices are off by whole rows, so their boxes match these keys.
      if (box) run.cellReads.cache.set(boxKey(box), { text, conf: 1 });
    }
  }
  run.choice = { ...lattice, originY: firstRow * PITCH, rows, tag: 'locate', ring: 1 };
  return run;
}

test.each([
  ['has a ruler too many below', 1, 11],
  ['has a ruler too many above', 0, 11],
  ['lies a row too high', 0, 10],
  ['lies a row too low', 2, 10],
  ['is right', 1, 10],
])('a lattice that %s ends up on the beads', async (_, firstRow, rows) => {
  const run = pageWith(firstRow, rows);
  await refineLattice(testContext(), run);
  expect(run.choice).toMatchObject({ originY: PITCH, rows: 10, originX: 0, cols: COLS });
});
