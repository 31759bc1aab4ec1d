import { type Homography, mapPoint, type Point, solveHomography } from '../../shell/homography.ts';
import type { ProjectorCalibration } from '../records.ts';
import type { CalibrationState } from '../state.ts';
import type { BoardGeometry } from './geometry.ts';

/** The board as it is drawn. Its points are (u, v): (0, 0) its top left corner, (1, 1) its bottom right one. */
export interface Board extends BoardGeometry {
  /** Whether the calibration moves anything; else every cell is a square of whole pixels. */
  warped: boolean;
  model: Homography | null;
}

export type BoardPoint = readonly [u: number, v: number];
type BoardQuad = readonly [BoardPoint, BoardPoint, BoardPoint, BoardPoint];

/** Clockwise from the top left. */
export const WHOLE_BOARD: BoardQuad = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
];
const SMALLEST_PIVOT = 1e-9;

function isWarped({ panGX, panGY, nine }: ProjectorCalibration): boolean {
  return panGX !== 0 || panGY !== 0 || nine.some(({ dx, dy }) => dx !== 0 || dy !== 0);
}

/** The map from the board to the frame that takes its corners to where the calibration wants them. */
export function solveUnitToQuad(corners: readonly Point[]): Homography | null {
  const unit = WHOLE_BOARD.map(([x, y]) => ({ x, y }));
  return solveHomography(unit, corners, SMALLEST_PIVOT);
}

let warpCache: { key: string; model: Homography | null } | undefined;

function warpModel({ cell, cols, rows, left, top }: BoardGeometry, { nine }: ProjectorCalibration) {
  const width = cell * cols;
  const height = cell * rows;
  const corners = WHOLE_BOARD.map(([u, v]) => {
    const { dx, dy } = nine[6 * v + 2 * u]; // three points a row
    return { x: left + (u + dx) * width, y: top + (v + dy) * height };
  });
  const key = corners.map(({ x, y }) => `${x},${y}`).join(' ');
  if (warpCache?.key !== key) warpCache = { key, model: solveUnitToQuad(corners) };
  return warpCache.model;
}

export function calibratedBoard(geometry: BoardGeometry, calib: CalibrationState): Board {
  const warped = isWarped(calib);
  return { ...geometry, warped, model: warped ? warpModel(geometry, calib) : null };
}

/** Corners on one line leave no map; the board then stays flat, so that the user sees what to move back. */
export function warpPoint({ model, cell, cols, rows, left, top }: Board, u: number, v: number): Point {
  return model ? mapPoint(model, u, v) : { x: left + u * cell * cols, y: top + v * cell * rows };
}

/** Adds the quad to the path begun. */
export function traceQuad(context: CanvasRenderingContext2D, board: Board, quad: BoardQuad): void {
  const [start, ...others] = quad.map(([u, v]) => warpPoint(board, u, v));
  context.moveTo(start.x, start.y);
  for (const { x, y } of others) context.lineTo(x, y);
  context.closePath();
}

export function fillQuad(
  context: CanvasRenderingContext2D,
  board: Board,
  quad: BoardQuad,
  colour: string,
): void {
  context.beginPath();
  traceQuad(context, board, quad);
  context.fillStyle = colour;
  context.fill();
}

export function strokeQuad(
  context: CanvasRenderingContext2D,
  board: Board,
  quad: BoardQuad,
  colour: string,
  width: number,
): void {
  context.beginPath();
  traceQuad(context, board, quad);
  context.strokeStyle = colour;
  context.lineWidth = width;
  context.stroke();
}

/** The middle part of a cell: `share` of its side. */
export function cellQuad({ cols, rows }: BoardGeometry, column: number, row: number, share = 1): BoardQuad {
  const gap = (1 - share) / 2;
  const [left, right] = [(column + gap) / cols, (column + 1 - gap) / cols];
  const [top, bottom] = [(row + gap) / rows, (row + 1 - gap) / rows];
  return [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ];
}

export function strokeLine(
  context: CanvasRenderingContext2D,
  board: Board,
  from: BoardPoint,
  to: BoardPoint,
): void {
  const start = warpPoint(board, ...from);
  const end = warpPoint(board, ...to);
  context.beginPath();
  context.moveTo(start.x, start.y);
  context.lineTo(end.x, end.y);
  context.stroke();
}
