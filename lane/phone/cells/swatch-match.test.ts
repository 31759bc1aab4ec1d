import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import { paint, WHITE } from '../../lattice/testing.ts';
import { swatchMatch } from './swatch-match.ts';

const COLOURS: Record<string, Rgb> = {
  A1: [250, 200, 40],
  B2: [40, 160, 80],
  C3: [60, 110, 200],
  D4: [140, 60, 150],
  H2: [253, 253, 253],
};
const PITCH = 16;

/** A chart whose cells, row by row, have a code's colour and its print: "H2" is white paper with ink. */
function chart(rows: readonly string[][]) {
  const size = rows.length * PITCH;
  const image = paint(size, size, (x, y) => {
    const code = rows[Math.floor(y / PITCH)][Math.floor(x / PITCH)];
    const isInk = code && x % PITCH === 7 && y % PITCH > 4 && y % PITCH < 11;
    return isInk ? [30, 30, 30] : (COLOURS[code] ?? WHITE);
  });
  const lattice = {
    originX: 0,
    originY: 0,
    pitchX: PITCH,
    pitchY: PITCH,
    cols: rows.length,
    rows: rows.length,
  };
  return { image, lattice, grid: rows.flat().map((code) => code || null) };
}

const CELLS = [
  ['A1', 'A1', 'B2', 'B2', '', ''],
  ['A1', 'H2', 'B2', 'B2', 'H2', ''],
  ['C3', 'C3', 'C3', 'D4', 'D4', ''],
  ['C3', '', '', 'D4', 'D4', ''],
  ['', '', 'H2', '', '', ''],
  ['', '', '', '', '', ''],
];

const keyOf = (quantities: Record<string, number>) => ({
  declared: new Map(Object.entries(quantities)),
  colours: new Map(Object.entries(COLOURS)),
  unverified: [],
});

test('cells are told apart by colour, and white beads from empty cells by their print', async () => {
  const { image, lattice, grid } = chart(CELLS);
  const match = await swatchMatch(image, lattice, keyOf({ A1: 3, B2: 4, C3: 4, D4: 4, H2: 3 }), null);
  expect(match?.codes).toEqual(grid);
  expect(match?.diffSum).toBe(0);
});

test('of two codes with nearly one colour, each gets as many cells as it declares', async () => {
  const { image, lattice, grid } = chart(CELLS);
  const key = keyOf({ A1: 3, B2: 2, C3: 4, D4: 4, H2: 3, B9: 2 });
  key.colours.set('B9', [40, 150, 80]);
  const match = await swatchMatch(image, lattice, key, null);
  expect(match?.codes.map((code) => (code === 'B9' ? 'B2' : code))).toEqual(grid);
  expect(match?.codes.filter((code) => code === 'B9')).toHaveLength(2);
});

test.each([
  ['two declared codes', { A1: 3, B2: 4 }, COLOURS],
  ['swatches taken from paper', { A1: 3, B2: 4, C3: 4 }, { A1: WHITE, B2: WHITE, C3: WHITE }],
])('%s are too little to go by', async (_, quantities, colours) => {
  const { image, lattice } = chart(CELLS);
  const key = { ...keyOf(quantities), colours: new Map(Object.entries(colours)) };
  expect(await swatchMatch(image, lattice, key, null)).toBeNull();
});

test('a code that misses cells gets those in which it is read', async () => {
  const { image, lattice } = chart(CELLS);
  const key = keyOf({ A1: 3, B2: 4, C3: 4, D4: 4, E5: 3 });
  key.colours.delete('H2');
  key.colours.set('E5', [230, 40, 40]);
  const match = await swatchMatch(image, lattice, key, null, async (cells) => cells.map(() => 'E5'));
  expect(match?.codes.filter((code) => code === 'E5')).toHaveLength(3);
});
