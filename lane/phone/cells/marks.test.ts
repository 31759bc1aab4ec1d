import { expect, test } from 'vitest';
import { findMark, isWritten } from './marks.ts';

const LATTICE = { originX: 0, originY: 0, pitchX: 20, pitchY: 20, cols: 6, rows: 6 };

/** White cells of 20 pixels with black where `isInk` says so, counted from each cell's corner. */
function chart(isInk: (column: number, row: number, x: number, y: number) => boolean) {
  const [w, h] = [120, 120];
  const rgb = new Uint8Array(w * h * 3).fill(255);
  for (let i = 0; i < w * h; i++) {
    const [x, y] = [i % w, Math.floor(i / w)];
    if (isInk(Math.floor(x / 20), Math.floor(y / 20), x % 20, y % 20)) rgb.fill(0, i * 3, i * 3 + 3);
  }
  return { rgb, w, h };
}

const cells = Array.from({ length: 36 }, (_, i) => ({ column: i % 6, row: Math.floor(i / 6) }));
const isCross = (x: number, y: number) => Math.abs(x - y) < 2 || Math.abs(x + y - 19) < 2;
const isBar = (x: number, y: number) => Math.abs(x - 9) < 2 && y > 4 && y < 15;

test('the mark of empty cells is no print, and print that comes once is no mark', () => {
  const image = chart((column, row, x, y) => (column === 0 && row === 0 ? isBar(x, y) : isCross(x, y)));
  const mark = findMark(image, LATTICE, cells);
  expect(cells.filter((cell) => isWritten(image, LATTICE, cell, mark))).toEqual([{ column: 0, row: 0 }]);
});

test('cells that all show something else have no mark', () => {
  const image = chart(
    (column, row, x, y) => Math.abs(x - 5 - 2 * column) < 2 && Math.abs(y - 5 - 2 * row) < 3,
  );
  expect(findMark(image, LATTICE, cells)).toBeNull();
});
