import type { ProjectorPageState } from '../control/state.ts';

/** The pattern being projected; null where no bead lies. */
export interface ProjectedPattern {
  grid: readonly (readonly (string | null)[])[];
  gridW: number;
  gridH: number;
}

export type Place = (x: number, y: number) => [column: number, row: number];

/**
 * Where points of the pattern lie on the board, both counted in cells. Turning and mirroring move cells, not pixels:
 * the picture keeps its middle to the nearest whole peg, so every bead still meets a peg.
 */
export function placement({ panX, panY, rs }: ProjectorPageState, { gridW, gridH }: ProjectedPattern): Place {
  const { rotate, mirror } = rs;
  const lying = rotate % 180 !== 0;
  const width = lying ? gridH : gridW;
  const height = lying ? gridW : gridH;
  const left = Math.floor(panX + (gridW - width) / 2);
  const top = Math.floor(panY + (gridH - height) / 2);
  const turned: Record<typeof rotate, Place> = {
    0: (x, y) => [x, y],
    90: (x, y) => [gridH - y, x],
    180: (x, y) => [gridW - x, gridH - y],
    270: (x, y) => [y, gridW - x],
  };
  const turn = turned[rotate];
  return (x, y) => {
    const [column, row] = turn(x, y);
    return [left + (mirror ? width - column : column), top + row];
  };
}
