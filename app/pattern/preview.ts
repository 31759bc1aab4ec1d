import { assign } from '../shell/assign.ts';
import { drawBeads } from './draw-pattern.ts';
import type { PixelData } from './types.ts';

/** Below this many layout pixels a cell, beads are drawn as squares. */
const SMALLEST_BEAD = 2.5;

/** Draws the pattern as beads on a canvas that shows each cell `side` layout pixels wide. */
export function drawSmall(
  canvas: HTMLCanvasElement,
  pattern: PixelData,
  side: number,
  view: { highlight: string | null; showGrid: boolean } = { highlight: null, showGrid: false },
): void {
  const cellSize = Math.ceil(side * devicePixelRatio);
  assign(canvas, { width: pattern.cols * cellSize, height: pattern.rows * cellSize });
  const context = canvas.getContext('2d');
  if (context) drawBeads(context, { ...pattern, cellSize }, { ...view, areRound: side >= SMALLEST_BEAD });
}
