import type { ProjectorPageState } from '../control/state.ts';

/** The pattern being projected; null where no bead lies. */
export interface ProjectedPattern {
  grid: readonly (readonly (string | null)[])[];
  cols: number;
  rows: number;
}

export type Place = (x: number, y: number) => [column: number, row: number];

/**
 * Where points of the pattern lie on the board, both counted in cells. Turning and mirroring move cells, not pixels:
 * the picture keeps its middle to the nearest whole peg, so every bead still meets a peg.
 */
export function placement({ panX, panY, rs }: ProjectorPageState, { cols, rows }: ProjectedPattern): Place {
  const { rotate, mirror } = rs;
  const lying = rotate % 180 !== 0;
  const width = lying ? rows : cols;
  const height = lying ? cols : rows;
  const left = Math.floor(panX + (cols - width) / 2);
  const top = Math.floor(panY + (rows - height) / 2);
  const turned: Record<typeof rotate, Place> = {
    0: (x, y) => [x, y],
    90: (x, y) => [rows - y, x],
    180: (x, y) => [cols - x, rows - y],
    270: (x, y) => [y, cols - x],
  };
  const turn = turned[rotate];
  return (x, y) => {
    const [column, row] = turn(x, y);
    return [left + (mirror ? width - column : column), top + row];
  };
}
