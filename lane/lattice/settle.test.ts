import { expect, test } from 'vitest';
import { settleLattice } from './settle.ts';

/** Cells of 20 pixels from (7, 11) on, with thin dark lines, and print in their middles that is blacker than those. */
const chart = {
  width: 640,
  height: 460,
  at: (x: number, y: number) => {
    const [across, down] = [(x - 7 + 20) % 20, (y - 11 + 20) % 20];
    if (across === 0 || down === 0) return 170;
    return across > 5 && across < 15 && down > 7 && down < 13 && (x * 7 + y) % 3 === 0 ? 20 : 240;
  },
};

test('a lattice that is a third of a cell off at its far end comes to lie on the lines', () => {
  const laid = { originX: 8, originY: 10, pitchX: 20.2, pitchY: 19.7, cols: 30, rows: 20 };
  const settled = settleLattice(chart, laid);
  expect(Math.abs(settled.originX + 30 * settled.pitchX - 607.5)).toBeLessThan(1);
  expect(Math.abs(settled.originY + 20 * settled.pitchY - 411.5)).toBeLessThan(1);
});

test('where nothing parts the cells, the lattice stays as it was laid', () => {
  const laid = { originX: 8, originY: 10, pitchX: 20.2, pitchY: 19.7, cols: 30, rows: 20 };
  expect(settleLattice({ ...chart, at: () => 200 }, laid)).toEqual(laid);
});
