import type { BoardSize } from '../records.ts';
import { boardDims, type CalibrationState } from '../state.ts';

export const FRAME_W = 800;
export const FRAME_H = 600;

/** Pegs along the largest standard board: at their pitch it fills the frame's height. */
const MOST_STANDARD_PEGS = 120;

/** Where the board lies in the frame: whole pixels a peg, and the pixel of its top left corner. */
export interface BoardGeometry extends BoardSize {
  cell: number;
  left: number;
  top: number;
}

/** The board in the middle of what the legend, `reserveW` pixels on the right, leaves of the frame. */
export function boardGeometry(calib: CalibrationState, reserveW: number): BoardGeometry {
  const { cols, rows } = boardDims(calib);
  const width = FRAME_W - reserveW;
  const fitting = Math.min(
    Math.floor(FRAME_H / MOST_STANDARD_PEGS),
    Math.floor(width / cols),
    Math.floor(FRAME_H / rows),
  );
  const cell = Math.max(1, fitting);
  return {
    cols,
    rows,
    cell,
    left: Math.floor((width - cell * cols) / 2),
    top: Math.floor((FRAME_H - cell * rows) / 2),
  };
}
