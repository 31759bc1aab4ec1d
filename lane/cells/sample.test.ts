import { expect, test } from 'vitest';
import { CELL } from './patch.ts';
import { samplePrinted } from './sample.ts';
import { emptyCell, inkedCell } from './testing.ts';

/** White and grey squares, with what JPEG leaves around their edges and a part of a grid line. */
function checkered(): Uint8Array {
  const cell = Uint8Array.from({ length: CELL * CELL * 3 }, (_, i) => {
    const [x, y] = [Math.floor(i / 3) % CELL, Math.floor(i / 3 / CELL)];
    return (x < CELL / 2 === y < CELL / 2 ? 205 : 245) + (i % 7);
  });
  return cell.fill(120, 0, CELL * 3);
}

test('cells that only show their emptiness are no sample of a chart’s print', () => {
  const cells = [inkedCell(1), checkered(), inkedCell(2), emptyCell()];
  const sampled = new Set(samplePrinted(2, 2, (i) => cells[i]));
  expect(sampled).toEqual(new Set([cells[0], cells[2]]));
});
