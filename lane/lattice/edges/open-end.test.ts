import { expect, test } from 'vitest';
import { paint, WHITE } from '../testing.ts';
import { endsOnBarePaper } from './open-end.ts';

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
