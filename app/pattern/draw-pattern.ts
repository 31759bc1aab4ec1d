/*
 * Draws a pattern made from a photo in layers: background, cells, highlight frames, grid and
 * codes, each over the one before. Cells are first written into a picture with one pixel each and
 * then enlarged, and `cellPicture` and `pixelPicture` also offer that small picture by itself.
 * Details drop out as cells shrink: codes need 6 canvas pixels a cell, frames and grid 4.
 */
import { clamp } from '../shell/clamp.ts';
import { readableCanvas } from '../shell/picture.ts';
import { isBright } from './colour.ts';
import type { PixelData, SampledColor } from './types.ts';

interface PhotoView {
  highlight: string | null;
  showGrid: boolean;
  showCodes: boolean;
  /** What the photo shows under each cell: empty slots are painted in it. */
  rawPixelColors: (SampledColor | null)[][];
  /**
   * One of `lightgray`, `darkgray` or `checker`; any other text gives white. It shows only where a
   * cell has neither a bead nor a photo colour.
   */
  background: string;
}

const DIMMED = '#4e4e4e';

export function drawPhotoPattern(
  context: CanvasRenderingContext2D,
  pattern: PixelData,
  view: PhotoView,
): void {
  context.clearRect(0, 0, context.canvas.width, context.canvas.height);
  drawBackground(context, pattern, view.background);
  drawCells(context, pattern, view);
  if (view.highlight && pattern.cellSize >= 4) markHighlight(context, pattern, view.highlight);
  if (view.showGrid) drawGrid(context, pattern);
  if (view.showCodes && pattern.cellSize >= 6) drawCodes(context, pattern, view.rawPixelColors);
}

/** Enlarged from one pixel a cell: many times quicker than a square for each. */
export function drawCells(
  context: CanvasRenderingContext2D,
  pattern: PixelData,
  view: Pick<PhotoView, 'highlight' | 'rawPixelColors'>,
): void {
  const { cols, rows, cellSize } = pattern;
  // With smoothing on, the enlargement would blend neighbouring cells into each other.
  context.imageSmoothingEnabled = false;
  context.drawImage(cellPicture(pattern, view), 0, 0, cols * cellSize, rows * cellSize);
}

/** The pattern as a picture of one pixel a cell, clear where no bead lies. */
export const cellPicture = (
  { cols, rows, pixelColors }: PixelData,
  { highlight, rawPixelColors }: Pick<PhotoView, 'highlight' | 'rawPixelColors'> = {
    highlight: null,
    rawPixelColors: [],
  },
): HTMLCanvasElement =>
  pixelPicture(cols, rows, (gx, gy) => {
    const bead = pixelColors[gy][gx];
    const isDimmed = bead && highlight && bead.hex !== highlight;
    // A bead comes before the photo's colour, and an empty slot keeps its photo colour even during
    // a highlight. The optional access lets callers pass an empty list, which leaves such slots
    // clear.
    return isDimmed ? DIMMED : (bead ?? rawPixelColors[gy]?.[gx])?.hex;
  });

/** A picture of one pixel a cell, clear where none has a colour. */
export function pixelPicture(
  cols: number,
  rows: number,
  hexAt: (gx: number, gy: number) => string | null | undefined,
): HTMLCanvasElement {
  const cells = readableCanvas(cols, rows);
  const picture = cells.createImageData(cols, rows);
  // `setUint32` writes the highest byte first on every machine, which matches the order red,
  // green, blue, alpha in the image data.
  const pixels = new DataView(picture.data.buffer);
  // Reading every cell's colour text anew would take most of the time.
  const known = new Map<string, number>();
  const pixelOf = (hex: string): number => {
    let pixel = known.get(hex);
    if (pixel === undefined) {
      // Shifts the colour up one byte and sets alpha to full: "#ff8000" becomes the bytes ff 80 00
      // ff. The shift can turn the number negative, but `setUint32` stores the same 32 bits.
      // Colours must have six digits, as "#fff" would be read as 000fff.
      pixel = (Number.parseInt(hex.slice(1), 16) << 8) | 255;
      known.set(hex, pixel);
    }
    return pixel;
  };
  for (let gy = 0; gy < rows; gy++) {
    for (let gx = 0; gx < cols; gx++) {
      const hex = hexAt(gx, gy);
      // Skipped pixels keep the zeros of new image data and are therefore transparent.
      if (hex) pixels.setUint32((gy * cols + gx) * 4, pixelOf(hex));
    }
  }
  cells.putImageData(picture, 0, 0);
  return cells.canvas;
}

function drawBackground(context: CanvasRenderingContext2D, pattern: PixelData, background: string): void {
  const { cols, rows, cellSize } = pattern;
  const plain = { lightgray: '#d0d0d0', darkgray: '#444444', checker: '#c8c8c8' }[background] ?? '#ffffff';
  context.fillStyle = plain;
  context.fillRect(0, 0, context.canvas.width, context.canvas.height);
  if (background !== 'checker') return;
  context.fillStyle = '#e0e0e0';
  for (let gy = 0; gy < rows; gy++) {
    // Odd rows start one column further right, which makes the squares alternate; the darker ones
    // are the plain fill underneath.
    for (let gx = gy % 2; gx < cols; gx += 2) {
      context.fillRect(gx * cellSize, gy * cellSize, cellSize, cellSize);
    }
  }
}

/** Frames the cells of the highlighted colour and marks their corners. */
function markHighlight(context: CanvasRenderingContext2D, pattern: PixelData, hex: string): void {
  const { pixelColors, cellSize: size } = pattern;
  const ink = isBright(hex) ? '0,0,0' : '255,255,255';
  // A cell of 14 gives 3.08, cut to 3 pixels. At 4 the result would be 0, so at least one pixel is
  // kept.
  const corner = Math.max(1, Math.floor(size * 0.22));
  context.strokeStyle = `rgba(${ink},0.8)`;
  context.fillStyle = `rgba(${ink},0.55)`;
  context.lineWidth = Math.max(1.5, size * 0.15);
  pixelColors.forEach((row, gy) => {
    row.forEach((bead, gx) => {
      if (bead?.hex !== hex) return;
      const [x, y] = [gx * size, gy * size];
      // Inset by half a pixel on each side, so that most of the frame falls within its own cell.
      context.strokeRect(x + 0.5, y + 0.5, size - 1, size - 1);
      for (const left of [x, x + size - corner]) {
        for (const top of [y, y + size - corner]) context.fillRect(left, top, corner, corner);
      }
    });
  });
}

export function drawGrid(context: CanvasRenderingContext2D, pattern: PixelData): void {
  const { cellSize } = pattern;
  if (cellSize < 4) return;
  // From 8 pixels a cell the heavier lines stand every 8 cells and are 2 wide. At 4 or 5 they
  // would crowd the pattern, so they are 1 wide and stand every 16.
  const [thin, section, every, width] =
    cellSize >= 8 ? [0.08, 0.18, 8, 2] : cellSize >= 6 ? [0.05, 0.12, 8, 2] : [0.05, 0.12, 16, 1];
  context.lineWidth = 1;
  context.strokeStyle = `rgba(0,0,0,${thin})`;
  strokeGrid(context, pattern, 1);
  context.lineWidth = width;
  context.strokeStyle = `rgba(0,0,0,${section})`;
  strokeGrid(context, pattern, every);
}

/** Lines along every so many cells. An offset of half a pixel makes thin ones sharp. */
export function strokeGrid(
  context: CanvasRenderingContext2D,
  { cols, rows, cellSize }: PixelData,
  every: number,
  offset = 0,
): void {
  // All lines form one path with one stroke, so a translucent colour does not get darker where
  // they cross.
  context.beginPath();
  // The far edge gets a line only if the step meets it: 30 columns in steps of 8 end at 24, while
  // steps of 1 reach 30.
  for (let gx = 0; gx <= cols; gx += every) {
    context.moveTo(gx * cellSize + offset, 0);
    context.lineTo(gx * cellSize + offset, rows * cellSize);
  }
  for (let gy = 0; gy <= rows; gy += every) {
    context.moveTo(0, gy * cellSize + offset);
    context.lineTo(cols * cellSize, gy * cellSize + offset);
  }
  context.stroke();
}

function drawCodes(
  context: CanvasRenderingContext2D,
  { pixelColors, cellSize }: PixelData,
  rawPixelColors: (SampledColor | null)[][],
): void {
  const size = clamp(cellSize * 0.6, 8, 14);
  context.textAlign = 'center';
  context.textBaseline = 'middle';
  // Walks the photo's cells, not the beads: a cell without a photo colour gets no text, and an
  // empty list means no codes at all. A cross marks a place where the photo shows something but no
  // bead lies, such as a removed background.
  rawPixelColors.forEach((row, gy) => {
    row.forEach((sampled, gx) => {
      if (!sampled) return;
      const bead = pixelColors[gy][gx];
      // Set anew for each cell because names and crosses alternate and differ in font and size.
      context.font = bead ? `bold ${size}px monospace` : `${size + 4}px sans-serif`;
      context.fillStyle = bead ? '#000000' : 'rgba(255,0,0,0.6)';
      context.fillText(bead ? bead.name : '✕', (gx + 0.5) * cellSize, (gy + 0.5) * cellSize);
    });
  });
}
