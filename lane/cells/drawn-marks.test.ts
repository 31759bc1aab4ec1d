import { expect, test } from 'vitest';
import type { CellPatch } from '../image/types.ts';
import { emptyMarked } from './drawn-marks.ts';
import { CELL, cellMedian } from './patch.ts';

/** A grey mark on white, by the place in the cell, as -1 … 1 from its middle; some cells lie a pixel further right. */
const drawn = (isMark: (x: number, y: number) => boolean, shift = 0): CellPatch =>
  Uint8Array.from({ length: 3 * CELL * CELL }, (_, i) => {
    const at = Math.floor(i / 3);
    const [x, y] = [(at % CELL) - shift, Math.floor(at / CELL)].map((place) => (2 * place + 1) / CELL - 1);
    return isMark(x, y) ? 170 : 250;
  });

const isRing = (x: number, y: number) => Math.abs(Math.hypot(x, y) - 0.4) < 0.07;
const isCode = (x: number, y: number) =>
  Math.abs(y) < 0.3 && [-0.45, -0.2, 0.3].some((from) => x > from && x < from + 0.1);

test.each([
  ['a peg', isRing, true],
  ['a dot', (x: number, y: number) => Math.hypot(x, y) < 0.2, true],
  ['a cross', (x: number, y: number) => Math.abs(Math.abs(x) - Math.abs(y)) < 0.1 && Math.abs(x) < 0.4, true],
  ['a dash', (x: number, y: number) => Math.abs(y) < 0.07 && Math.abs(x) < 0.3, true],
  ['a code', isCode, false],
  [
    'a code in a ring',
    (x: number, y: number) => isCode(x, y) || Math.abs(Math.hypot(x, y) - 0.8) < 0.1,
    false,
  ],
])('whether %s in many cells is none of theirs', (_, isMark, isEmptied) => {
  const cells = Array.from({ length: 12 }, (_, i) => drawn(isMark, i % 2));
  const codes = cells.map(() => 'C1');
  const read = { cells, codes, medians: cells.map(cellMedian), logits: null, cols: 4 };
  emptyMarked({ ...read, readList: [], blanked: [] });
  expect(codes.every((code) => code === null)).toBe(isEmptied);
});

test('a code that wide cells squeeze until it looks round is no mark', () => {
  const cells = Array.from({ length: 12 }, () => drawn(isRing));
  const codes = cells.map(() => 'B8');
  const read = { cells, codes, medians: cells.map(cellMedian), logits: null, cols: 4 };
  emptyMarked({ ...read, readList: [], blanked: [] }, 1.5);
  expect(codes).toEqual(cells.map(() => 'B8'));
});
