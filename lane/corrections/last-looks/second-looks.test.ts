/*
 * Tests the corrections that ask a model once more, with fake models whose answers are fixed
 * beforehand. Cells are drawn with a number as their name, and the fake model answers by that name
 * or gives the same code to all. What counts is the grid afterwards, and mostly the key as well,
 * since both are changed in place.
 */
import { expect, test } from 'vitest';
import { countCells } from '../../cells/cell-codes.ts';
import { emptyCell, inkedCell, readingModel } from '../../cells/testing.ts';
import { MARD } from '../../colour/mard.ts';
import type { ModelSession } from '../../core/sessions.ts';
import { testContext } from '../../core/testing.ts';
import { emptyLegend, type LegendState } from '../../legend/legend.ts';
import { judgeByShape } from './bead-shape.ts';
import { rescueByInk } from './ink-rescue.ts';
import { readSmallCells } from './second-opinion.ts';

const files = { folder: '', size: async () => 1, readText: async () => '', write: async () => {} };
const withModel = (model: ModelSession) => testContext({}, { files, openModel: async () => model });
const legendOf = (declared: Record<string, number>, printed: string[] = []): LegendState => ({
  ...emptyLegend(true),
  declared,
  printed: new Set(printed),
});

// Each lot gives the first reading, the second one and the number of cells. In the third case ten
// disputed cells bring F5 to 95 of its printed 100, and the 15 left are too few for B8. In the
// fourth they would bring it only to 80, and B8 keeps all 25.
test.each([
  ['19 cells goes', [['A4', 'B8', 19]], { A4: 19 }],
  ['20 cells joins the key', [['A4', 'B8', 20]], { B8: 20 }],
  [
    'what another lacks then goes',
    [
      ['A4', 'B8', 15],
      ['F5', 'B8', 10],
      ['F5', 'F5', 85],
    ],
    { A4: 15, F5: 95 },
  ],
  [
    'cells of one that lacked them anyway stays',
    [
      ['A4', 'B8', 15],
      ['F5', 'B8', 10],
      ['F5', 'F5', 70],
    ],
    { B8: 25, F5: 70 },
  ],
] as const)(
  'a code that only the second reading of small cells finds, with %s',
  async (_, lots, expected) => {
    const cells = lots.flatMap(([first, second, count]) =>
      Array.from({ length: count }, () => ({ first, second })),
    );
    const codes = cells.map(({ first }): string | null => first);
    // A cell's name is its index, so the model can look up the second reading.
    const model = readingModel((name) => ({ code: cells[name].second }));
    const loc = { originX: 0, originY: 0, pitchX: 15, pitchY: 15, cols: codes.length, rows: 1 };
    const legend = legendOf({ A4: 50, F5: 100 }, ['F5']);
    await readSmallCells(withModel(model), { codes, cells: cells.map((_, i) => inkedCell(i)), loc }, legend);
    expect(Object.fromEntries(countCells(codes))).toEqual(expected);
    // A4 and F5 keep their declared quantities even where cells left them; only B8 may be added,
    // with its count.
    expect(legend.declared).toEqual({ A4: 50, F5: 100, ...('B8' in expected && { B8: expected.B8 }) });
  },
);

/** Takes cells named 1 for bare paper. */
const shapeModel: ModelSession = {
  run: async ({ img }) => {
    const count = img.dims[0];
    const isBare = (cell: number) => img.data[cell * 3072 + 1024] > 0;
    // Two scores per cell, first for a bead and then for bare paper: a bare cell gets 0 and 9, any
    // other 9 and 0.
    const data = Float32Array.from({ length: 2 * count }, (_, i) =>
      isBare(i >> 1) === (i % 2 === 1) ? 9 : 0,
    );
    return { bead: { data, dims: [count, 2] } };
  },
};

test.each([
  ['paper loses its code and white beads get theirs', 10, 15],
  ['nothing changes where it takes too much for paper', 200, 0],
])('by the shape of beads %s', async (_, bare, white) => {
  const known = { A4: 40, B8: 40, C10: 40, H2: 40 };
  // The bare lot wears B8's code and colour, and the empty lot has H2's colour, so only the shape
  // can tell them from their surroundings. With 200 bare ones, more than half of the 375 cells
  // would count as paper.
  const lots = [
    ...Object.entries(known).map(([code, count]) => ({ code, colour: MARD.get(code), name: 0, count })),
    { code: 'B8', colour: MARD.get('B8'), name: 1, count: bare },
    { code: null, colour: MARD.get('H2'), name: 0, count: 15 },
  ];
  const cells = lots.flatMap(({ count, ...lot }) => Array.from({ length: count }, () => lot));
  const codes = cells.map(({ code }) => code);
  const shapes = {
    codes,
    colours: cells.map(({ colour }) => colour ?? ([0, 0, 0] as const)),
    cells: cells.map(({ name, colour }) => inkedCell(name, colour)),
    cols: cells.length,
    rows: 1,
  };
  await judgeByShape(withModel(shapeModel), shapes, legendOf({ ...known }));
  const left = white ? 0 : bare;
  expect(Object.fromEntries(countCells(codes))).toEqual({ ...known, B8: 40 + left, H2: 40 + white });
});

test.each([
  ['at most 512 of them', 0, 512],
  ['as many as there is time for', 600, 128],
])('empty cells with ink are read again, %s', async (_, delay, read) => {
  const [cols, rows] = [100, 50];
  // Rows 1 to 8 and columns 1 to 90 hold the 700 cells, clear of the grid's edge, where ink is
  // ignored.
  const inked = new Set(
    Array.from({ length: 700 }, (_, i) => (1 + Math.floor(i / 90)) * cols + 1 + (i % 90)),
  );
  const codes = Array.from({ length: cols * rows }, (): string | null => null);
  let clock = 0;
  // Time passes only when the clock is asked, once for the deadline and once before each batch.
  // With a delay of 600, two batches of 64 get through.
  const now = () => {
    clock += delay;
    return clock;
  };
  const grid = {
    codes,
    cells: codes.map((_, i) => (inked.has(i) ? inkedCell(i, [250, 250, 250]) : emptyCell())),
    cols,
    rows,
    // A blank crop will do, because the model answers H2 whatever it sees.
    cropLarge: () => new Uint8Array(64 * 64 * 3),
  };
  // H2 has to be declared, if only with 0, or its readings would be refused as unknown.
  const legend = legendOf({ H2: 0 });
  await rescueByInk(
    testContext({}, { now }),
    grid,
    readingModel(() => ({ code: 'H2' })),
    legend,
  );
  expect(countCells(codes).get('H2')).toBe(read);
  expect(legend.declared).toEqual({ H2: read });
});
