export interface Point {
  x: number;
  y: number;
}

/** Top left, top right, bottom right, bottom left. */
export type Corners = [Point, Point, Point, Point];

export type Sides = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;

export function cornersOf({ left, top, right, bottom }: Sides): Corners {
  return [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ];
}

/** The sides of the upright box around points. */
export function boundsOf(points: readonly Point[]): Sides {
  const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
  return { left: Math.min(...xs), top: Math.min(...ys), right: Math.max(...xs), bottom: Math.max(...ys) };
}

/** h0 … h7: a point (x, y) lands on ((h0·x + h1·y + h2) / w, (h3·x + h4·y + h5) / w) with w = h6·x + h7·y + 1. */
export type Homography = readonly number[];

export function mapPoint([a, b, c, d, e, f, g, h]: Homography, x: number, y: number): Point {
  const w = g * x + h * y + 1;
  return { x: (a * x + b * y + c) / w, y: (d * x + e * y + f) / w };
}

/**
 * The map that takes four points onto four others, or null when there is none, as for three targets on one line.
 * Below `smallestPivot` the equations count as having no answer.
 */
export function solveHomography(
  from: readonly Point[],
  to: readonly Point[],
  smallestPivot = 1e-12,
): Homography | null {
  const equations = from.flatMap(({ x, y }, i) => [
    [x, y, 1, 0, 0, 0, -to[i].x * x, -to[i].x * y, to[i].x],
    [0, 0, 0, x, y, 1, -to[i].y * x, -to[i].y * y, to[i].y],
  ]);
  for (let column = 0; column < 8; column++) {
    let pivot = column;
    for (let row = column + 1; row < 8; row++) {
      if (Math.abs(equations[row][column]) > Math.abs(equations[pivot][column])) pivot = row;
    }
    if (Math.abs(equations[pivot][column]) < smallestPivot) return null;
    [equations[column], equations[pivot]] = [equations[pivot], equations[column]];
    for (let row = 0; row < 8; row++) {
      if (row === column) continue;
      const factor = equations[row][column] / equations[column][column];
      for (let i = column; i < 9; i++) equations[row][i] -= factor * equations[column][i];
    }
  }
  return equations.map((equation, row) => equation[8] / equation[row]);
}
