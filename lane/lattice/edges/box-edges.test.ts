import { expect, test } from 'vitest';
import { testContext } from '../../core/testing.ts';
import type { Box, Lattice } from '../../geometry/axis.ts';
import { moveEdgesToBeads } from './box-edges.ts';

/** Where the edges end up from `start` on a lattice drawn as text: "#" is a filled cell. */
function edgesOn(rows: string[], start: Box): Box {
  const axis = (count: number) => ({ pitch: 20, origin: 0, count });
  const lattice: Lattice = { X: axis(rows[0].length), Y: axis(rows.length) };
  const filled = (column: number, row: number) => rows[row][column] === '#';
  return moveEdgesToBeads(testContext(), start, lattice, filled).box;
}

const BLANK = '............';
const figure = Array<string>(8).fill('..########..');
const TIP = '.....##.....';
const RULER = '#.#.#.#.#.#.';
const COLUMNS: Box['X'] = [2, 9];

test.each<[string, string[], Box, Box['Y']]>([
  ['shrink to the beads', [BLANK, ...figure, BLANK], { X: [0, 11], Y: [0, 9] }, [1, 8]],
  ['grow over beads', [BLANK, ...figure, BLANK], { X: [4, 8], Y: [3, 7] }, [1, 8]],
  ['take in a thin tip', [BLANK, BLANK, TIP, ...figure], { X: COLUMNS, Y: [3, 10] }, [2, 10]],
  ['keep away from a ruler above', [RULER, BLANK, TIP, ...figure], { X: COLUMNS, Y: [3, 10] }, [3, 10]],
  ['leave a legend below', [...figure, BLANK, BLANK, ...figure], { X: COLUMNS, Y: [0, 17] }, [0, 7]],
  ['pass over one blank row', [...figure, BLANK, ...figure], { X: COLUMNS, Y: [0, 16] }, [0, 16]],
])('a box’s edges %s', (_, cells, start, rows) => {
  expect(edgesOn(cells, start)).toEqual({ X: COLUMNS, Y: rows });
});
