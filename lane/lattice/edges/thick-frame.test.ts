import { expect, test } from 'vitest';
import type { Rgb } from '../../colour/lab.ts';
import type { Box } from '../../geometry/axis.ts';
import { paint, WHITE } from '../testing.ts';
import { cutToFrame } from './thick-frame.ts';

const CELL = 20;
const SHEET: Box = { X: [0, 19], Y: [0, 19] };
const BLACK: Rgb = [0, 0, 0];

/** A figure that touches the frame. */
const isInFrame = (column: number, row: number) => column >= 3 && column < 9 && row > 5 && row < 12;

/** A sheet with pale lines all over; black ones where told, by the line and the cell along it. */
const sheet = (isBold: (line: number, along: number) => boolean, isBead = isInFrame) =>
  paint(24 * CELL, 24 * CELL, (x, y) => {
    const [column, row] = [Math.floor(x / CELL), Math.floor(y / CELL)];
    const lines = [x % CELL < 2 && isBold(column, row), y % CELL < 2 && isBold(row, column)];
    if (lines.some(Boolean)) return BLACK;
    if (isBead(column, row)) return [20, 20, 20];
    return x % CELL === 0 || y % CELL === 0 ? [225, 225, 225] : WHITE;
  });

test.each<[string, (line: number, along: number) => boolean, Box | null]>([
  [
    'a frame with notes around it ends a chart',
    (line, along) => (line === 3 || line === 16) && along >= 3 && along < 16,
    { X: [3, 15], Y: [3, 15] },
  ],
  [
    'so do the lines of all its cells',
    (line, along) => line >= 3 && line <= 16 && along >= 3 && along < 16,
    { X: [3, 15], Y: [3, 15] },
  ],
  ['bold lines that go on beyond their corners don’t', (line) => line === 5 || line === 15, null],
  ['nor does a sheet without any', () => false, null],
])('%s', (_, isBold, expected) => {
  const cells = { pitch: CELL, origin: 0, count: 20 };
  expect(cutToFrame(sheet(isBold), { X: cells, Y: cells }, SHEET)).toEqual(expected);
});

test('bold lines that can’t be seen on dark beads end no chart there', () => {
  const cells = { pitch: CELL, origin: 0, count: 20 };
  const chart = sheet(
    (line) => line % 5 === 0,
    (_, row) => row >= 12,
  );
  expect(cutToFrame(chart, { X: cells, Y: cells }, { X: [4, 15], Y: [4, 19] })).toBeNull();
});

test('nor do they where only a few more cells follow the last one', () => {
  const cells = { pitch: CELL, origin: 0, count: 24 };
  const chart = sheet((line) => line === 1 || line === 22);
  expect(cutToFrame(chart, { X: cells, Y: cells }, { X: [1, 23], Y: [1, 23] })).toBeNull();
});
