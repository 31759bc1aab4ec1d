import { solve } from '../../math/solve.ts';

/** Places spread evenly over a sheet, row by row, and by how much its lines are shifted at each. */
export interface Mesh {
  columns: number;
  rows: number;
  shifts: Float64Array;
  /** 1 where the lines were seen. */
  isClear: Uint8Array;
}

/** How lines run around a place: their shift there, and how much it grows to the next place each way. */
export interface Run {
  shift: number;
  along: number;
  across: number;
}

/** Neighbours up to so many places away tell how lines run. */
const NEAR = 2;
/** A slope is believed as far as several places show it. */
const RIDGE = 0.3;

export const createMesh = (columns: number, rows: number): Mesh => ({
  columns,
  rows,
  shifts: new Float64Array(columns * rows),
  isClear: new Uint8Array(columns * rows),
});

/** How lines should run at a place, going by the clear ones around it: the plane through them, the nearest first. */
export function runAround({ columns, rows, shifts, isClear }: Mesh, place: number): Run {
  const [column, row] = [place % columns, Math.floor(place / columns)];
  const known: { x: number; y: number; shift: number; weight: number }[] = [];
  for (let y = Math.max(0, row - NEAR) - row; y <= Math.min(rows - 1, row + NEAR) - row; y++) {
    for (
      let x = Math.max(0, column - NEAR) - column;
      x <= Math.min(columns - 1, column + NEAR) - column;
      x++
    ) {
      const i = place + y * columns + x;
      if (i !== place && isClear[i]) known.push({ x, y, shift: shifts[i], weight: 1 / (x * x + y * y) });
    }
  }
  if (!known.length) return { shift: 0, along: 0, across: 0 };
  type Part = 'x' | 'y' | 'shift';
  const total = known.reduce((sum, { weight }) => sum + weight, 0);
  const mean = (part: Part) => known.reduce((sum, one) => sum + one.weight * one[part], 0) / total;
  const middle = { x: mean('x'), y: mean('y'), shift: mean('shift') };
  const product = (a: Part, b: Part) =>
    known.reduce((sum, one) => sum + one.weight * (one[a] - middle[a]) * (one[b] - middle[b]), 0);
  const [along, across] = solve([
    Float64Array.of(product('x', 'x') + RIDGE, product('x', 'y'), product('x', 'shift')),
    Float64Array.of(product('x', 'y'), product('y', 'y') + RIDGE, product('y', 'shift')),
  ]);
  return { shift: middle.shift - along * middle.x - across * middle.y, along, across };
}

/** The shift between places; beyond the outermost ones it stays as it is there. */
export function shiftAt({ columns, rows, shifts }: Mesh, x: number, y: number): number {
  const [u, v] = [Math.max(0, Math.min(columns - 1.001, x)), Math.max(0, Math.min(rows - 1.001, y))];
  const [column, row] = [Math.floor(u), Math.floor(v)];
  const [right, down] = [u - column, v - row];
  const i = row * columns + column;
  const above = shifts[i] * (1 - right) + shifts[i + 1] * right;
  const below = shifts[i + columns] * (1 - right) + shifts[i + columns + 1] * right;
  return above * (1 - down) + below * down;
}
