import { expect, test } from 'vitest';
import { meanLooks } from './mean-looks.ts';
import { CELL } from './patch.ts';

const COLUMNS = 12;
const CELLS = Array.from({ length: COLUMNS ** 2 }, (_, i) => i);
const [PAPER, INK] = [200, 40];

/** A cell with a stroke of 2 × 10 pixels, moved from the middle. */
function strokeAt(right: number, down: number): Uint8Array {
  const patch = new Uint8Array(CELL * CELL * 3).fill(PAPER);
  for (let y = 11 + down; y < 21 + down; y++) {
    const start = 3 * (y * CELL + 15 + right);
    patch.fill(INK, start, start + 6);
  }
  return patch;
}

test.each([
  ['stand still', 0, 0],
  ['run to the right', 4, 0],
  ['run up', 0, -4],
  ['run both ways', -3, 4],
])('codes that %s in their cells are laid on each other', (_, right, down) => {
  const drift = (line: number, most: number) => Math.round(most * ((2 * line + 1) / COLUMNS - 1));
  const prints = CELLS.map((i) => strokeAt(drift(i % COLUMNS, right), drift(Math.floor(i / COLUMNS), down)));
  expect(meanLooks([CELLS], prints, COLUMNS)).toEqual([strokeAt(0, 0)]);
});
