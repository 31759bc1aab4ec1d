import type { ProjectorPageState } from '../state.ts';

/** The pattern being projected; null where no bead lies. */
export interface ProjectedPattern {
  grid: readonly (readonly (string | null)[])[];
  cols: number;
  rows: number;
}

export type Place = (x: number, y: number) => [column: number, row: number];

type View = Pick<ProjectorPageState, 'panX' | 'panY' | 'screen'>;

/** The box of pegs that the turned pattern takes, with the peg under its top left corner. */
export function turnedBox({ panX, panY, screen }: View, { cols, rows }: ProjectedPattern) {
  const [width, height] = screen.rotate % 180 === 0 ? [cols, rows] : [rows, cols];
  return {
    left: Math.floor(panX + (cols - width) / 2),
    top: Math.floor(panY + (rows - height) / 2),
    width,
    height,
  };
}

/** The pan that brings the turned pattern's top left corner over a peg. */
export function panTo(left: number, top: number, view: View, pattern: ProjectedPattern) {
  const { width, height } = turnedBox(view, pattern);
  return {
    panX: Math.ceil(left - (pattern.cols - width) / 2),
    panY: Math.ceil(top - (pattern.rows - height) / 2),
  };
}

/**
 * Where points of the pattern lie on the board, both counted in cells. Turning and mirroring move cells, not pixels:
 * the picture keeps its middle to the nearest whole peg, so every bead still meets a peg.
 */
export function placement(view: View, pattern: ProjectedPattern): Place {
  const { rotate, mirror } = view.screen;
  const { cols, rows } = pattern;
  const { left, top, width } = turnedBox(view, pattern);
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
