import { expect, test } from 'vitest';
import type { Box } from '../../geometry/axis.ts';
import { paint, WHITE } from '../testing.ts';
import { refitUnlined } from './bead-refit.ts';

const COUNT = 60;
const CELL = 20;
const START = 30;

/** Beads of two colours without lines, and codes that stand so much closer than the beads. */
const chart = (codeStep: number, isRound: boolean) =>
  paint(START + COUNT * CELL + 50, START + COUNT * CELL + 50, (x, y) => {
    const [column, row] = [Math.floor((x - START) / CELL), Math.floor((y - START) / CELL)];
    if (Math.min(column, row) < 0 || Math.max(column, row) >= COUNT) return WHITE;
    const [u, v] = [(x - START) % CELL, (y - START) % CELL];
    if (isRound && Math.hypot(u - 9.5, v - 9.5) > 9) return WHITE;
    const place = ((x - START) / codeStep) % 1;
    if (place > 0.15 && place < 0.85 && v > 7 && v < 13 && (x + v) % 3) return [20, 20, 20];
    return Math.sin(3 * column * column + 5 * row * row) > 0 ? [120, 140, 60] : [250, 170, 160];
  });

/** The right end of the lattice as fitted, when its columns were laid on the codes. */
function lastEdge(codeStep: number, isRound: boolean): number {
  const cells = { pitch: CELL, origin: START, count: COUNT };
  const found = { X: { ...cells, pitch: codeStep }, Y: cells };
  const { X, Y } = refitUnlined(chart(codeStep, isRound), found, found, {
    X: [0, COUNT - 1],
    Y: [0, COUNT - 1],
  });
  expect(Y.origin + COUNT * Y.pitch).toBeCloseTo(START + COUNT * CELL, 0);
  return X.origin + COUNT * X.pitch;
}

test('columns that were laid on closer codes come to lie on the beads, up to the last one', () => {
  expect(Math.abs(lastEdge(19.8, false) - (START + COUNT * CELL))).toBeLessThan(1);
});

test('a frame around cells without edges doesn’t move the lattice', () => {
  const far = START + (COUNT - 0.5) * CELL;
  const isLine = (place: number) => place === START || place === far;
  const framed = paint(1300, 1300, (x, y) => (isLine(x) || isLine(y) ? [20, 20, 20] : WHITE));
  const cells = { pitch: CELL, origin: START, count: COUNT };
  const found = { X: cells, Y: cells };
  const box: Box = { X: [0, COUNT - 1], Y: [0, COUNT - 1] };
  expect(refitUnlined(framed, found, found, box)).toEqual(found);
});

test('round beads, which have no edges between them, don’t move the lattice', () => {
  expect(lastEdge(CELL, true)).toBe(START + COUNT * CELL);
});
