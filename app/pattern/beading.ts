import type { Cell, ColorMap } from './types.ts';

/** Where the pattern sits on the pegboard: top left, top centre, top right or in the middle. */
export type AnchorPos = 'tl' | 'tc' | 'tr' | 'mid';

/** The peg under the pattern's first cell, counted from 0. A pattern larger than the board hangs over its edges. */
export function placeOnBoard(cols: number, rows: number, board: number, anchor: AnchorPos): Cell {
  const centre = (side: number) => Math.floor((board - side) / 2);
  switch (anchor) {
    case 'tl':
      return [0, 0];
    case 'tc':
      return [centre(cols), 0];
    case 'tr':
      return [board - cols, 0];
    case 'mid':
      return [centre(cols), centre(rows)];
  }
}

/** The pattern that is being beaded, as the guide shows it. */
export interface BeadingSession {
  /**
   * Rows of colours, null where no bead lies. The guide works on these very rows: while it shows the pattern mirrored,
   * they are mirrored too.
   */
  pixelGrid: (string | null)[][];
  /** By colour, in the order of first beads. */
  colorMap: ColorMap;
  cols: number;
  rows: number;
  anchorPos: AnchorPos;
  /** Pegs on a side of the square board. */
  boardSize: number;
}

/** How far a beading has come, as it is saved. Marks and block numbers are those of the view, mirrored or not. */
export interface BeadingProgress {
  v: 1;
  savedAt: number;
  colorDone: Record<string, 1>;
  /** By "column,row". */
  markedCells: Record<string, 1>;
  timerSec: number;
  blockOn: boolean;
  /** Cells; 0 keeps the guide's own start value. */
  blockW: number;
  blockH: number;
  /** The end from which each row of blocks is walked. Blocks are numbered from 0 in walking order. */
  blockDir: 'left' | 'right';
  /** -1 when no block is selected. */
  blockCurrent: number;
  blockDone: Record<string, 1>;
  mirrored: boolean;
  showColorCode: boolean;
  /** 0 off, 1 along rows, 2 down columns. */
  countMode: 0 | 1 | 2;
}

export interface BeadingOptions {
  /** Pegs on a side of the board; without it the usual one, or the pattern's larger side. */
  boardSize?: number | undefined;
  anchorPos?: AnchorPos | undefined;
}

/** The board that most people have. One that changes with each pattern would ask for a calibration each time. */
const USUAL_BOARD = 104;

export const boardFor = (cols: number, rows: number): number => Math.max(USUAL_BOARD, cols, rows);
