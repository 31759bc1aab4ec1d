import { expect, test } from 'vitest';
import { readingModel } from '../../cells/testing.ts';
import { paint, WHITE } from '../testing.ts';
import { endsOnBarePaper, movedOntoGrid } from './open-end.ts';

const PITCH = 20;
const ROWS = 8;

/** Eight rows of beads with a code on each, right at the edges of a sheet so many rows high. */
const sheet = (rows: number, isLined: boolean) =>
  paint(10 * PITCH, rows * PITCH, (x, y) => {
    const [u, v] = [x % PITCH, y % PITCH];
    if (isLined && (u === 0 || v === 0)) return [190, 190, 190];
    if (y >= ROWS * PITCH) return WHITE;
    return Math.abs(u - 10) < 4 && Math.abs(v - 10) < 3 ? [20, 20, 20] : [220, 90, 60];
  });

test.each([
  ['three empty rows on a page that goes on are open to doubt', 3, 14, false, true],
  ['lines tell empty rows from the page', 3, 14, true, false],
  ['so does the picture’s end', 3, 11, false, false],
  ['beads end a chart', 0, 14, false, false],
])('%s', (_, empty, high, isLined, isOpen) => {
  const loc = { originX: 0, originY: 0, pitchX: PITCH, pitchY: PITCH, cols: 10, rows: ROWS + empty };
  expect(endsOnBarePaper(sheet(high, isLined), loc)).toBe(isOpen);
});

test('a lattice that a title made large enough is moved off the page onto the grid’s empty cells', async () => {
  const [top, rows] = [3, 9];
  const image = paint(10 * PITCH, 16 * PITCH, (x, y) => {
    const row = Math.floor(y / PITCH) - top;
    const isLine = x % PITCH === 0 || y % PITCH === 0;
    if (row < 0 || row >= rows) return WHITE;
    if (isLine) return [150, 150, 150];
    return row > 1 && row < 6 ? [220, 90, 60] : WHITE;
  });
  const laid = (row: number) => ({
    ...{ originX: 0, originY: row * PITCH, pitchX: PITCH, pitchY: PITCH },
    ...{ cols: 10, rows },
  });
  const model = readingModel(() => ({ code: 'A1' }));
  for (const off of [-1, 0, 1])
    expect(await movedOntoGrid(model, image, laid(top + off))).toMatchObject({ originY: top * PITCH });
});
