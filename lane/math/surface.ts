/** A smooth value over an area: a polynomial of two coordinates, which run from -1 to 1 over it. */
export type Surface = (u: number, v: number) => number;

export interface Sample {
  u: number;
  v: number;
  value: number;
  weight: number;
}

/** Holds down terms that the samples say nothing about. */
const RIDGE = 1e-4;

const termsOf = (u: number, v: number, degree: number): number[] => {
  const terms: number[] = [];
  for (let a = 0; a <= degree; a++) for (let b = 0; a + b <= degree; b++) terms.push(u ** a * v ** b);
  return terms;
};

/** The polynomial nearest to the samples, each counted by its weight. */
export function fitSurface(samples: readonly Sample[], degree: number): Surface {
  const size = termsOf(0, 0, degree).length;
  const total = samples.reduce((sum, { weight }) => sum + weight, 0);
  const rows = Array.from({ length: size }, (_, i) => {
    const row = new Float64Array(size + 1);
    row[i] = RIDGE * total;
    return row;
  });
  for (const { u, v, value, weight } of samples) {
    const terms = termsOf(u, v, degree);
    for (let i = 0; i < size; i++) {
      for (let j = 0; j < size; j++) rows[i][j] += weight * terms[i] * terms[j];
      rows[i][size] += weight * terms[i] * value;
    }
  }
  const factors = solve(rows);
  return (u, v) => termsOf(u, v, degree).reduce((sum, term, i) => sum + term * factors[i], 0);
}

/** The same surface from -reach to reach, read off a table: fast enough to be asked for every pixel. */
export function tabled(surface: Surface, reach: number): Surface {
  const PARTS = 64;
  const width = PARTS + 2;
  const at = (part: number) => ((2 * part) / PARTS - 1) * reach;
  const table = Float64Array.from({ length: width * width }, (_, i) =>
    surface(at(i % width), at(Math.floor(i / width))),
  );
  const partOf = (place: number) => ((place / reach + 1) / 2) * PARTS;
  return (u, v) => {
    const [x, y] = [partOf(u), partOf(v)];
    const [column, row] = [Math.floor(x), Math.floor(y)];
    const [right, down] = [x - column, y - row];
    const i = row * width + column;
    const above = table[i] * (1 - right) + table[i + 1] * right;
    const below = table[i + width] * (1 - right) + table[i + width + 1] * right;
    return above * (1 - down) + below * down;
  };
}

/** Solves equations whose last column is the right side. The ridge keeps every diagonal above zero. */
export function solve(rows: Float64Array[]): number[] {
  const size = rows.length;
  for (let i = 0; i < size; i++) {
    for (let below = i + 1; below < size; below++) {
      const factor = rows[below][i] / rows[i][i];
      for (let j = i; j <= size; j++) rows[below][j] -= factor * rows[i][j];
    }
  }
  const found: number[] = Array(size).fill(0);
  for (let i = size - 1; i >= 0; i--) {
    let rest = rows[i][size];
    for (let j = i + 1; j < size; j++) rest -= rows[i][j] * found[j];
    found[i] = rest / rows[i][i];
  }
  return found;
}
