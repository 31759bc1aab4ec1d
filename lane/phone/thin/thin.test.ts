/*
 * Runs the cell reader on a small painted chart with a stub in place of the text model, so that
 * the outcome depends on colours, declared counts and one fixed text. The same picture is read
 * twice; only the declared quantities differ, and they decide between a grid and null.
 */
import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { testContext } from '../../core/testing.ts';
import { paint, WHITE } from '../../lattice/testing.ts';
import { readThinCells } from './cells.ts';

const COLOURS: Record<string, Rgb> = { A1: [250, 200, 40], B2: [40, 160, 80], C3: [60, 110, 200] };
const PITCH = 16;
const ROWS = [
  ['A1', 'A1', 'A1', 'A1', 'A1', 'A1'],
  ['A1', 'B2', 'B2', 'B2', 'B2', 'A1'],
  ['A1', 'B2', 'C3', 'C3', 'B2', 'A1'],
  ['A1', 'A1', 'A1', 'A1', '', ''],
];
/**
 * By these rows the chart holds 14 A1, 6 B2, 2 C3 and two empty cells, the counts the first test
 * declares.
 */
const GRID = ROWS.flat().map((code) => code || null);
const LATTICE = { originX: 0, originY: 0, pitchX: PITCH, pitchY: PITCH, cols: 6, rows: 4 };

/** A chart with a stroke of ink in each bead; the first bead is washed out to a colour between two others. */
const IMAGE = paint(6 * PITCH, 4 * PITCH, (x, y) => {
  const [column, row] = [Math.floor(x / PITCH), Math.floor(y / PITCH)];
  const code = ROWS[row][column];
  const isInk = code && x % PITCH === 7 && y % PITCH > 4 && y % PITCH < 11;
  if (isInk) return [20, 20, 20];
  // Halfway between A1 and B2 in each channel, such as (250 + 40) / 2 = 145, so colour alone can't
  // settle this cell.
  return column + row === 0 ? [145, 180, 60] : (COLOURS[code] ?? WHITE);
});

/** Reads every text as "A1", which its three steps spell. */
const READER: ModelSession = {
  run: async ({ x }) => {
    const crops = x.dims[0];
    // Two rows of three scores: the first peaks at index 1, the second at index 2, which `vocab`
    // turns into "A" and "1".
    const step = [0, 1, 0, 0, 0, 1];
    return {
      y: { data: Float32Array.from({ length: crops * 6 }, (_, i) => step[i % 6]), dims: [crops, 2, 3] },
    };
  },
};

const read = (declared: Record<string, number>) =>
  readThinCells({
    ctx: testContext(),
    image: IMAGE,
    lattice: LATTICE,
    key: {
      colours: new Map(Object.entries(COLOURS)),
      declared: new Map(Object.entries(declared)),
      unverified: [],
    },
    ppRec: READER,
    vocab: ['', 'A', '1'],
    isLate: () => false,
  });

test('cells take the colours of the legend, and those between two colours are read', async () => {
  expect(await read({ A1: 14, B2: 6, C3: 2 })).toEqual(GRID);
});

// Seven more C3 are declared than the two painted.
test('a chart whose counts are far from the legend’s is left to another reader', async () => {
  expect(await read({ A1: 14, B2: 6, C3: 9 })).toBeNull();
});
