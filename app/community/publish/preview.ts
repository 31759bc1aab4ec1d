import { encodePicture } from '../../drawings/store.ts';
import type { PixelData } from '../../pattern/types.ts';
import { clamp } from '../../shell/clamp.ts';

const WANTED_PX = 720;

/** Canvas pixels a cell of a preview: as many as fit, within limits. */
export const previewCell = (cols: number, rows: number): number =>
  clamp(Math.floor(WANTED_PX / Math.max(cols, rows)), 2, 16);

/** The pattern in plain squares as a PNG address; empty when it can't be encoded. */
export function previewOf({ pixelColors, cols, rows }: PixelData): string {
  const cell = previewCell(cols, rows);
  const canvas = document.createElement('canvas');
  canvas.width = cols * cell;
  canvas.height = rows * cell;
  const context = canvas.getContext('2d');
  if (!context) return '';
  context.fillStyle = '#FFFFFF';
  context.fillRect(0, 0, canvas.width, canvas.height);
  pixelColors.forEach((row, gy) => {
    row.forEach((bead, gx) => {
      if (!bead) return;
      context.fillStyle = bead.hex;
      context.fillRect(gx * cell, gy * cell, cell, cell);
    });
  });
  return encodePicture(canvas) ?? '';
}
