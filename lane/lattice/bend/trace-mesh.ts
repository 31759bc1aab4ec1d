import type { AxisCells } from '../../geometry/axis.ts';
import { createMesh, type Mesh } from './line-mesh.ts';
import { traceLines } from './trace-lines.ts';

/** Cells from one place at which lines are looked for to the next. */
export const STEP = 3;
/** Places looked at beyond a lattice's ends: a bent sheet's outer cells may lie further out than it says. */
export const BEYOND = 2;
/** Further from a lattice's ends, as a share of its length, lines lie less than half a cell from where they should. */
const INNER = 0.35;

/**
 * Lays a mesh on the lines traced along each row of its places, from the clearest row on. A first mesh tells which line is
 * which there; from then on the row beside it does.
 */
export function traceMesh(
  { columns, rows, shifts }: Mesh,
  bands: readonly Float32Array[],
  usual: Float64Array,
  { origin, pitch }: AxisCells,
): Mesh {
  const mesh = createMesh(columns, rows);
  const placeAt = (column: number) => (column - BEYOND) * STEP;
  const lay = (row: number, lines: readonly number[], expected: Float64Array, from: number): void => {
    const places = lines.map((line) => (line - origin) / pitch);
    const errorOf = (skipped: number): number => {
      let error = 0;
      for (let column = from; column < columns - from; column++) {
        const place = places[placeAt(column) + skipped] ?? Number.POSITIVE_INFINITY;
        error += Math.min(1, Math.abs(place - placeAt(column) - expected[column]));
      }
      return error;
    };
    const skips = places.map((_, i) => i - BEYOND * STEP);
    const errors = skips.map(errorOf);
    const skipped = skips[errors.indexOf(Math.min(...errors))];
    for (let column = 0; column < columns; column++) {
      const place = places[placeAt(column) + skipped];
      if (place === undefined) continue;
      mesh.shifts[row * columns + column] = place - placeAt(column);
      mesh.isClear[row * columns + column] = 1;
    }
  };
  const rowOf = (all: Float64Array, row: number) => all.subarray(row * columns, (row + 1) * columns);
  const goOn = (from: number, step: number, first: readonly number[]): void => {
    let lines = first;
    for (let row = from + step; row >= BEYOND && row < rows - BEYOND; row += step) {
      lines = traceLines(bands[row], usual, pitch, lines).lines;
      lay(row, lines, rowOf(mesh.shifts, row - step), BEYOND);
    }
  };

  const traced = bands.slice(BEYOND, rows - BEYOND).map((band) => traceLines(band, usual, pitch));
  const clearest = traced.reduce((best, row) => (row.clearness > best.clearness ? row : best));
  const start = traced.indexOf(clearest) + BEYOND;
  lay(start, clearest.lines, rowOf(shifts, start), Math.floor(INNER * columns));
  goOn(start, 1, clearest.lines);
  goOn(start, -1, clearest.lines);
  return mesh;
}
