import { expect, test } from 'vitest';
import type { Rgb } from '../colour/lab.ts';
import { testContext } from '../core/testing.ts';
import { recognizeCells } from './read.ts';
import { emptyCell, inkedCell, type Reading, readingModel } from './testing.ts';

const RED: Rgb = [200, 60, 60];
const BLUE: Rgb = [60, 60, 200];

/** Cells 0 to `count` − 1 with what the base model reads in each. */
const chart = (count: number, colour: (i: number) => Rgb = () => RED) =>
  Array.from({ length: count }, (_, i) => inkedCell(i, colour(i)));

test('cells are read in batches; paper never reaches the model, blanks get no code', async () => {
  const cells = chart(8);
  cells[1] = emptyCell();
  const readings: Record<number, Reading> = {
    2: { code: 'A1', blank: 0.6 },
    3: { code: 'H05' },
    4: { code: 'Z12' },
  };
  const batches: number[] = [];
  const model = readingModel((name) => readings[name] ?? { code: 'B7' }, batches);
  const read = await recognizeCells(testContext({ CELL_CHUNK: '3' }), cells, { cell: model });
  expect(read.codes).toEqual(['B7', null, null, 'H05', 'Z12', 'B7', 'B7', 'B7']);
  expect(read).toMatchObject({ filled: 7, watermarkBlanks: 0, bySpecialist: false, disagreement: 0 });
  expect(batches).toEqual([3, 3, 1]);
  // The blanked cell keeps its scores for later; paper has none.
  expect([0, 1, 2].map((i) => read.logits?.letters.subarray(i * 16, (i + 1) * 16).some(Boolean))).toEqual([
    true,
    false,
    true,
  ]);
  expect(read.logits?.emptiness[2]).toBeCloseTo(0.6, 6);
});

test.each([
  [12, 'beside', RED],
  [24, 'under', [20, 20, 20]],
])('the colour of a cell of %i pixels is that %s its print', async (pitch, _, colour) => {
  const cell = emptyCell(RED);
  cell.fill(20, 6 * 96, 26 * 96);
  const model = readingModel(() => ({ code: 'F5' }));
  const { colours } = await recognizeCells(testContext(), [cell], { cell: model }, { pitch });
  expect(colours).toEqual([colour]);
});

test('on a watermarked chart a pale cell with light strokes is empty', async () => {
  const pale = inkedCell(0, [250, 215, 225]);
  for (let i = 3; i < pale.length; i++) if (pale[i] === 20) pale[i] = 245;
  for (let y = 0; y < 32; y++) pale.fill(90, (y * 32 + 28) * 3, (y * 32 + 31) * 3);
  const model = readingModel(() => ({ code: 'F1', blank: 0.08, margin: 4 }));
  const read = (isWatermarked: boolean) =>
    recognizeCells(testContext(), [pale, inkedCell(1)], { cell: model }, { isWatermarked });
  expect((await read(false)).codes).toEqual(['F1', 'F1']);
  expect(await read(true)).toMatchObject({ codes: [null, 'F1'], watermarkBlanks: 1 });
});

test('what a photographed screen’s own pixels made of empty cells is no code', async () => {
  const isStriped = (name: number) => name >= 100;
  const model = readingModel((name) => ({
    code: 'E11',
    margin: 3,
    blank: isStriped(name) || name === 2 ? 0.1 : 0.9,
  }));
  const cells = [inkedCell(101), inkedCell(102), inkedCell(103)];
  const read = await recognizeCells(testContext(), cells, { cell: model }, { cropSoft: (i) => inkedCell(i) });
  expect(read.codes).toEqual([null, null, 'E11']);
});

/** 100 cells; the second model reads the first `flips` differently and is sure, the next `doubts` without the base being. */
async function routed(flips: number, doubts: number, env: Record<string, string> = {}) {
  const base = readingModel((i) => ({ code: 'A1', margin: i >= flips && i < flips + doubts ? 0 : 12 }));
  const second = readingModel((i) => ({ code: i < flips + doubts ? 'B2' : 'A1', margin: 12 }));
  const { bySpecialist } = await recognizeCells(testContext(env), chart(100), { cell: base, cell2: second });
  return bySpecialist;
}

test.each([
  [20, 15, {}, true],
  [12, 23, {}, false],
  [5, 30, {}, true],
  [12, 23, { CELL_ROUTE: 'div' }, true],
  [5, 30, { CELL_ROUTE_ZONE: '0' }, false],
  [20, 15, { CELL_ROUTE: '0' }, false],
])(
  '%i contradictions and %i doubts in 100 cells under %j call the specialist: %s',
  async (flips, doubts, env, expected) => {
    expect(await routed(flips, doubts, env)).toBe(expected);
  },
);

test('a chart whose layout names its family goes to the specialist unasked', async () => {
  const base = readingModel(() => ({ code: 'A1' }));
  const second = readingModel(() => ({ code: 'B2' }));
  const font = readingModel(() => ({ code: 'C3' }));
  const read = (force: boolean) =>
    recognizeCells(
      testContext(),
      chart(20),
      { cell: base, cell2: second, cellFont: font },
      { forceSecond: force },
    );
  expect(await read(true)).toMatchObject({
    codes: Array(20).fill('B2'),
    bySpecialist: true,
    disagreement: 0,
  });
  expect(await read(false)).toMatchObject({ codes: Array(20).fill('A1'), bySpecialist: false });
});

test.each([
  ['reads upright cells better than mirrored ones', 0, null, true],
  ['reads mirrored cells as well', 12, null, false],
  ['contradicts the chart’s own key', 0, new Set(['D1', 'D2']), false],
  ['agrees with the chart’s own key', 0, new Set(['C3', 'D2']), true],
])('the font model reads the chart when it %s', async (_, mirrored, key, expected) => {
  const base = readingModel(() => ({ code: 'A1', margin: 12 }));
  // A mirrored cell's first pixel is no name of a cell.
  const font = readingModel((name) => ({ code: 'C3', margin: name < 100 ? 12 : mirrored }));
  const read = await recognizeCells(
    testContext(),
    chart(40),
    { cell: base, cell2: base, cellFont: font },
    { fontAnchor: key },
  );
  expect(read.bySpecialist).toBe(expected);
});

test('unsure cells are read again at 64 pixels, the least sure first, as long as there is time', async () => {
  // In A1's own colours, so that no vote on them changes anything.
  const cells = chart(5, (i) => [250, 245, 160 + 12 * i]);
  const base = readingModel((i) => ({ code: 'A1', margin: [0.5, 0.2, 9, 0.8, 0.1][i] }));
  const sharp = readingModel((i) => ({ code: 'H02', margin: i === 4 ? 2 : 5 }));
  let now = 0;
  const ctx = testContext({ REREAD_CHUNK: '1', REREAD_MS: '3' }, { now: () => now });
  const getCell64 = (i: number) => {
    now++;
    const crop = new Uint8Array(64 * 64 * 3);
    crop.set(cells[i].subarray(0, 3));
    return crop;
  };
  const read = await recognizeCells(ctx, cells, { cell: base, cellHi: sharp }, { cropLarge: getCell64 });
  // Cell 4 came first and wasn't sure enough; for cell 3 no time was left.
  expect(read.codes).toEqual(['H02', 'H02', 'A1', 'A1', 'A1']);
  expect(read.logits?.lengths.slice(2, 4)).toEqual(new Float32Array([0, 1]));
});

test('another model empties unsure cells that it finds blank', async () => {
  const base = readingModel((i) => ({ code: 'A1', margin: i < 2 ? 1 : 9 }));
  const strict = readingModel((i) => ({ code: 'A1', blank: i === 0 ? 0.5 : 0.95 }));
  const files = { folder: 'models', size: async () => 1, readText: async () => '' };
  const ctx = testContext({}, { openModel: async () => strict, files });
  const read = await recognizeCells(ctx, chart(3), { cell: base });
  expect(read.codes).toEqual(['A1', null, 'A1']);
  expect([...(read.logits?.emptiness ?? [])].map((p) => p > 0.5)).toEqual([false, true, false]);
});

/** 10 columns; cell 55 was taken for blank though it looks like the `beads` cells of its code. */
async function rescue(beads: number, p: number) {
  const cells = chart(100, (i) => (i < beads || i === 99 ? [225, 230, 225] : BLUE));
  const model = readingModel((i) => ({
    code: i < beads || i === 99 ? 'H2' : 'C5',
    blank: i === 55 ? p : 0.001,
  }));
  const { codes } = await recognizeCells(testContext(), cells, { cell: model }, { cols: 10 });
  return codes[55];
}

test('a light bead taken for paper gets its code back where many look the same', async () => {
  expect(await rescue(60, 0.7)).toBe('H2');
  expect(await rescue(59, 0.7)).toBeNull();
  expect(await rescue(60, 0.85)).toBeNull();
});
