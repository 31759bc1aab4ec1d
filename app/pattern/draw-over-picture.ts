/*
 * Draws a pattern on top of the pixel picture it was read from, so cell positions are pixels of
 * that picture. A full drawing copies the picture, covers the edited cells, applies the highlight
 * and ends with the grid; a single edit repaints just its own cell. Both take the cell's side from
 * `cellUnit`, which falls back to `cellSize` when there is no picture or its block size is missing
 * or 0.
 */
import { isBright } from './colour.ts';
import type { PixelData } from './types.ts';

/** A pattern read from a pixel picture is drawn over that picture, in the picture's own pixels. */
export const showsPicture = (pattern: PixelData): boolean => pattern.img !== undefined;

/** Canvas pixels a cell. */
export const cellUnit = (pattern: PixelData): number =>
  (showsPicture(pattern) && pattern.blockSize) || pattern.cellSize;

/**
 * The row comes first in the key although the column is the first argument: column 3, row 1 gives
 * "1_3". Entries in `cellMods` are found only under this form.
 */
export const cellKey = (gx: number, gy: number): string => `${gy}_${gx}`;

const PICTURE_GRID = 'rgba(128,128,128,0.45)';
/**
 * A unit of 28 gives 1.96, cut to a line of 1 pixel; 29 gives 2.03 and a line of 2.
 */
const pictureGridWidth = (unit: number): number => Math.max(1, Math.floor(unit * 0.07));

/** One edited cell, until the stroke ends and the whole pattern is drawn anew. */
export function paintCell(
  canvas: HTMLCanvasElement,
  pattern: PixelData,
  gx: number,
  gy: number,
  hex: string,
): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  const unit = cellUnit(pattern);
  context.fillStyle = hex;
  context.fillRect(gx * unit, gy * unit, unit, unit);
  // The fill has just covered the grid lines around this cell, so over a picture they are drawn
  // again.
  if (!showsPicture(pattern)) return;
  context.strokeStyle = PICTURE_GRID;
  context.lineWidth = pictureGridWidth(unit);
  context.strokeRect(gx * unit, gy * unit, unit, unit);
}

/** The picture itself, with edited cells painted over it. */
export function drawPixelPicture(
  context: CanvasRenderingContext2D,
  pattern: PixelData,
  highlight: string | null,
): void {
  const { img, imgW = 0, imgH = 0, cellMods, pixelColors } = pattern;
  if (!img) return;
  const unit = cellUnit(pattern);
  context.imageSmoothingEnabled = false;
  context.clearRect(0, 0, context.canvas.width, context.canvas.height);
  // Source and target have the same size, so picture pixels are neither scaled nor shifted.
  context.drawImage(img, 0, 0, imgW, imgH, 0, 0, imgW, imgH);
  const fillCell = (gx: number, gy: number, style: string) => {
    context.fillStyle = style;
    context.fillRect(gx * unit, gy * unit, unit, unit);
  };
  context.strokeStyle = `rgba(${highlight && isBright(highlight) ? '0,0,0' : '255,255,255'},0.85)`;
  context.lineWidth = Math.max(1.5, unit * 0.12);
  pixelColors.forEach((row, gy) => {
    row.forEach((bead, gx) => {
      // Edits must be painted before the highlight, which may darken them. An edited cell without
      // a bead turns white, while an unedited one keeps what the picture shows, even during a
      // highlight.
      if (cellMods?.has(cellKey(gx, gy))) fillCell(gx, gy, bead?.hex ?? '#ffffff');
      if (!highlight || !bead) return;
      if (bead.hex !== highlight) fillCell(gx, gy, 'rgba(0,0,0,0.7)');
      else if (unit >= 4) {
        // Repaints the cell in the bead's flat colour before framing it. In cells under 4 pixels a
        // frame would leave little else, so there the colour stands out only because the others
        // are darkened.
        fillCell(gx, gy, bead.hex);
        context.strokeRect(gx * unit + 0.5, gy * unit + 0.5, unit - 1, unit - 1);
      }
    });
  });
  drawPictureGrid(context, unit, imgW, imgH);
}

/** Lines between the cells; none on the picture's edges. */
function drawPictureGrid(
  context: CanvasRenderingContext2D,
  unit: number,
  width: number,
  height: number,
): void {
  context.strokeStyle = PICTURE_GRID;
  context.lineWidth = pictureGridWidth(unit);
  context.beginPath();
  // With a unit of 10 and a width of 30 the lines fall at 10 and 20.
  for (let x = unit; x < width; x += unit) {
    context.moveTo(x, 0);
    context.lineTo(x, height);
  }
  for (let y = unit; y < height; y += unit) {
    context.moveTo(0, y);
    context.lineTo(width, y);
  }
  context.stroke();
}
