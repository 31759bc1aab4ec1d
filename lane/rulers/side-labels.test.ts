/*
 * Checks which sides of a lattice are confirmed by printed numbers, and when a lattice built from
 * numbers matches a measured one. A fake reader works out from each box's middle which label
 * belongs there, answers with that number or a set misreading, and logs it, so verdicts and the
 * choice of boxes can both be tested.
 */
import { expect, test } from 'vitest';
import type { PixelBox } from '../image/pixel-box.ts';
import { confirmGridRulers, lineRulerFitAgrees, rulerGeometryAgrees } from './side-labels.ts';

const GRID = { valid: true, originX: 20, originY: 20, pitchX: 10, pitchY: 10, cols: 50, rows: 8 };
const [WIDTH, HEIGHT] = [540, 120];

/** Reads what a chart with rulers on all sides prints there, but for the words given. */
function reader(misread: Record<string, string> = {}) {
  const seen: string[] = [];
  const read = async (boxes: readonly PixelBox[]) =>
    boxes.map(({ x0, x1, y0, y1 }) => {
      // Cells count from 1: a middle at x 15 gives -0.5, rounded up to 0 and so left, while 525
      // gives 51, past the last column and so right.
      const column = Math.ceil(((x0 + x1) / 2 - GRID.originX) / GRID.pitchX);
      const row = Math.ceil(((y0 + y1) / 2 - GRID.originY) / GRID.pitchY);
      const isLevel = row < 1 || row > GRID.rows;
      const label = `${isLevel ? (row < 1 ? 'top' : 'bottom') : column < 1 ? 'left' : 'right'} ${isLevel ? column : row}`;
      seen.push(label);
      return { text: misread[label] ?? label.split(' ')[1], conf: 0.9 };
    });
  return { read, seen };
}

test('a few numbers on each side confirm a lattice', async () => {
  // One miss is allowed, but not on the last number: bottom fails on 50 alone, left survives one
  // gap, and right, whose l passes for 1, fails on two.
  const { read, seen } = reader({
    'bottom 50': '5',
    'left 2': '',
    'right 1': 'l',
    'right 2': '',
    'right 5': '',
  });
  expect(await confirmGridRulers(GRID, WIDTH, HEIGHT, read)).toEqual([true, false, true, false]);
  const onSide = (side: string) =>
    seen.filter((label) => label.startsWith(side)).map((label) => label.slice(side.length + 1));
  expect(onSide('top')).toEqual(['1', '2', '11', '21', '30', '40', '49', '50']);
  expect(onSide('left')).toEqual(['1', '2', '4', '5', '7', '8']);
});

test('a second look reads more of the sides that are confirmed, and nothing else', async () => {
  const { read, seen } = reader();
  const sides = [true, false, false, false];
  expect(await confirmGridRulers(GRID, WIDTH, HEIGHT, read, { sides })).toEqual([true, false, false, false]);
  expect(seen).toHaveLength(24);
});

test('without room for numbers beside it nothing is read', async () => {
  const { read, seen } = reader();
  expect(await confirmGridRulers({ ...GRID, originX: 9 }, WIDTH, HEIGHT, read)).toEqual([]);
  expect(seen).toEqual([]);
});

test('a lattice from numbers must lie on the measured one from end to end', () => {
  const all = [true, true, true, true];
  // With both sides confirmed the ends may be 0.12 of a cell apart, here 1.2 pixels, otherwise
  // 1.5. A pitch 0.04 too wide adds up to 2 pixels over 50 columns.
  expect(rulerGeometryAgrees({ ...GRID, originX: 21.1 }, GRID, all)).toBe(true);
  expect(rulerGeometryAgrees({ ...GRID, originX: 21.4 }, GRID, all)).toBe(false);
  expect(rulerGeometryAgrees({ ...GRID, originX: 21.4 }, GRID, [])).toBe(true);
  expect(rulerGeometryAgrees({ ...GRID, pitchX: 10.04 }, GRID, [])).toBe(false);
  expect(rulerGeometryAgrees({ ...GRID, rows: 9 }, GRID, [])).toBe(false);
  expect(lineRulerFitAgrees(GRID, GRID, all)).toBe(true);
  expect(lineRulerFitAgrees({ ...GRID, coverageY: 0.95 }, GRID, [true, true, true, false])).toBe(true);
  expect(lineRulerFitAgrees({ ...GRID, coverageX: 1 }, GRID, [true, true, true, false])).toBe(false);
});
