import { drawBeads } from '../../pattern/draw-beads.ts';
import type { PixelData } from '../../pattern/types.ts';
import { clamp } from '../../shell/clamp.ts';
import { encodePicture, readableCanvas } from '../../shell/picture.ts';

const WANTED_PX = 720;

/** Canvas pixels a cell of a preview: as many as fit, within limits. */
export const previewCell = (cols: number, rows: number): number =>
  clamp(Math.floor(WANTED_PX / Math.max(cols, rows)), 2, 16);

/** The pattern in plain squares as a PNG address; empty when it can't be encoded. */
export function previewOf(pattern: PixelData): string {
  const cellSize = previewCell(pattern.cols, pattern.rows);
  const context = readableCanvas(pattern.cols * cellSize, pattern.rows * cellSize);
  drawBeads(context, { ...pattern, cellSize }, { highlight: null, showGrid: false, areRound: false });
  return encodePicture(context.canvas) ?? '';
}
