import type { CalibrationState } from '../state.ts';
import { FRAME_H } from './geometry.ts';
import { drawStaggerBlocks } from './stagger-blocks.ts';
import {
  type Board,
  type BoardPoint,
  cellQuad,
  fillQuad,
  strokeLine,
  strokeQuad,
  WHOLE_BOARD,
  warpPoint,
} from './warp.ts';

const SURFACE = '#1a1a1a'; // set apart from the black around the board
const LATTICE = 'rgba(255,255,255,0.28)';
const ACTIVE = '#ff9f0a';
const ARROW = '#0a84ff';
const ARROW_GLOW = 'rgba(10,132,255,0.85)';

/** The five on a die. */
const FIVE = [-1, 1].flatMap((down) => [-1, 1].map((right) => [right, down])).concat([[0, 0]]);

/** Marker and arrow sizes are in these. */
const UNIT = FRAME_H / 450;

/** The board peg by peg, so that one sees on the real board which way the light has to move. */
export function drawCalibrationOverlay(
  context: CanvasRenderingContext2D,
  board: Board,
  calib: CalibrationState,
): void {
  fillQuad(context, board, WHOLE_BOARD, SURFACE);
  if (calib.pattern === 'stagger') drawStaggerBlocks(context, board, calib.patternColor);
  drawLattice(context, board);
  strokeQuad(context, board, WHOLE_BOARD, '#ffffff', 2);
  if (calib.scatter) drawCalibrationScatter(context, board);
  if (calib.pattern === 'diag') drawDiagonals(context, board, calib.patternColor);
  drawCalibrationMarkers(context, board, calib);
  drawActiveArrow(context, board, calib);
}

function drawLattice(context: CanvasRenderingContext2D, board: Board): void {
  const { cols, rows } = board;
  context.strokeStyle = LATTICE;
  context.lineWidth = 1;
  for (let i = 0; i <= cols; i++) strokeLine(context, board, [i / cols, 0], [i / cols, 1]);
  for (let j = 0; j <= rows; j++) strokeLine(context, board, [0, j / rows], [1, j / rows]);
}

function drawDiagonals(context: CanvasRenderingContext2D, board: Board, colour: string): void {
  context.strokeStyle = colour;
  context.lineWidth = 3;
  strokeLine(context, board, [0, 0], [1, 1]);
  strokeLine(context, board, [1, 0], [0, 1]);
}

/** Single pegs in a tilted grid all over the board: each must be met exactly. */
function drawCalibrationScatter(context: CanvasRenderingContext2D, board: Board): void {
  for (let row = 0; row < board.rows; row++) {
    for (let column = (row * 17) % 29; column < board.cols; column += 29) {
      fillQuad(context, board, cellQuad(board, column, row), '#ffffff');
    }
  }
}

function drawCalibrationMarkers(
  context: CanvasRenderingContext2D,
  board: Board,
  calib: CalibrationState,
): void {
  const { cols, rows, cell } = board;
  for (const corner of [0, 1, 3, 2]) {
    const active = corner === calib.activePoint;
    const [u, v] = cornerPoint(corner);
    if (cols < 3 || rows < 3) {
      drawCrosshair(context, board, [u, v], active);
      continue;
    }
    // Around the second peg of the diagonal.
    const column = u ? cols - 2 : 1;
    const row = v ? rows - 2 : 1;
    for (const [right, down] of FIVE) {
      const quad = cellQuad(board, column + right, row + down);
      fillQuad(context, board, quad, active ? ACTIVE : calib.patternColor);
    }
    strokeQuad(context, board, cellQuad(board, column, row), '#ffffff', Math.max(1.5, cell * 0.14));
  }
}

/** Corners count top left, top right, bottom left, bottom right. */
const cornerPoint = (corner: number): BoardPoint => [corner % 2, corner >> 1];

/** Marks the corner of a board too small for clusters. */
function drawCrosshair(
  context: CanvasRenderingContext2D,
  board: Board,
  corner: BoardPoint,
  active: boolean,
): void {
  const { x, y } = warpPoint(board, ...corner);
  const radius = (active ? 7 : 4) * UNIT;
  const reach = radius + 3;
  context.strokeStyle = active ? ACTIVE : 'rgba(255,255,255,0.9)';
  context.fillStyle = ACTIVE;
  context.lineWidth = active ? 2 : 1;
  context.beginPath();
  context.moveTo(x - reach, y);
  context.lineTo(x + reach, y);
  context.moveTo(x, y - reach);
  context.lineTo(x, y + reach);
  context.stroke();
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  if (active) context.fill();
  else context.stroke();
}

/** Points from the board's middle to the corner that the arrows move. */
function drawActiveArrow(
  context: CanvasRenderingContext2D,
  board: Board,
  { activePoint }: CalibrationState,
): void {
  let from = warpPoint(board, 0.5, 0.5);
  let to = warpPoint(board, ...cornerPoint(activePoint));
  if (Math.hypot(to.x - from.x, to.y - from.y) < 1) {
    from = warpPoint(board, 0.5, 0.3);
    to = warpPoint(board, 0.5, 0.46);
  }
  const length = Math.hypot(to.x - from.x, to.y - from.y) || 1;
  const [ux, uy] = [(to.x - from.x) / length, (to.y - from.y) / length];
  const tip = length - 30 * UNIT;
  const tail = Math.max(0, Math.min(0.42 * length, tip - 34 * UNIT));

  context.save();
  context.translate(from.x, from.y);
  context.transform(ux, uy, -uy, ux, 0, 0); // x now runs along the arrow
  context.fillStyle = ARROW;
  context.strokeStyle = ARROW;
  context.shadowColor = ARROW_GLOW;
  context.shadowBlur = 14 * UNIT;
  context.lineWidth = 7 * UNIT;
  context.lineCap = 'round';
  context.beginPath();
  context.moveTo(tail, 0);
  context.lineTo(tip, 0);
  context.stroke();
  context.beginPath();
  context.moveTo(tip + 6 * UNIT, 0);
  context.lineTo(tip - 18 * UNIT, 10.8 * UNIT);
  context.lineTo(tip - 18 * UNIT, -10.8 * UNIT);
  context.fill();
  context.restore();
}
