import { inCalibration, type ProjectorPageState } from '../state.ts';
import { drawImageLayer } from './beads.ts';
import { drawCalibrationOverlay } from './calibration-picture.ts';
import { boardGeometry, FRAME_H, FRAME_W } from './geometry.ts';
import { drawLegend } from './legend.ts';
import type { ProjectedPattern } from './placement.ts';
import { calibratedBoard, fillQuad, strokeQuad, WHOLE_BOARD } from './warp.ts';

const LEGEND_W = 150;

/** Draws what the box is to show now. */
export function renderFrame(
  context: CanvasRenderingContext2D,
  page: ProjectorPageState,
  pattern: ProjectedPattern,
): void {
  const { calib, screen } = page;
  const calibrating = inCalibration(page);
  const boxScale = Math.max(0.2, calib.scale / 100);
  // Neither the legend nor the calibration panel may move the light, so there is always room for the legend.
  const board = calibratedBoard(boardGeometry(calib, Math.round(LEGEND_W / boxScale)), calib);

  context.fillStyle = '#000000'; // no light beside the board
  context.fillRect(0, 0, FRAME_W, FRAME_H);

  context.save();
  context.translate(
    Math.round(calib.panGX * board.cell * board.cols),
    Math.round(calib.panGY * board.cell * board.rows),
  );
  if (calibrating) {
    drawCalibrationOverlay(context, board, calib);
  } else {
    fillQuad(context, board, WHOLE_BOARD, screen.bgColor);
    strokeQuad(context, board, WHOLE_BOARD, 'rgba(255,255,255,0.7)', 2);
    drawImageLayer(context, board, page, pattern);
  }
  context.restore();

  if (screen.legendOn && !calibrating) {
    const width = Math.round((LEGEND_W * (screen.legendSize / 100)) / boxScale);
    drawLegend(context, page, Math.round((screen.legendX / 100) * (FRAME_W - width)), width, boxScale);
  }
}
