import { assign } from '../shell/assign.ts';
import { readableCanvas } from '../shell/picture.ts';
import { drawBeads } from './draw-beads.ts';
import type { Bead, Cell, PixelData } from './types.ts';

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

/** Shows a bead, or a bare peg, in cells of a pattern that `drawSmall` has drawn. Lines around them wait until it draws again. */
export function drawSmallCells(
  canvas: HTMLCanvasElement,
  pattern: PixelData,
  side: number,
  { cells, bead, highlight }: { cells: readonly Cell[]; bead: Bead | null; highlight: string | null },
): void {
  const cellSize = canvas.width / pattern.cols;
  const tile = readableCanvas(cellSize, cellSize);
  const single = { ...pattern, cols: 1, rows: 1, cellSize, pixelColors: [[bead]] };
  drawBeads(tile, single, { highlight, showGrid: false, areRound: side >= SMALLEST_BEAD });
  const context = canvas.getContext('2d');
  if (!context) return;
  // To draw the tile itself on each of thousands of cells takes Safari seconds.
  context.fillStyle = context.createPattern(tile.canvas, 'repeat') ?? '';
  for (const [x, y] of cells) context.fillRect(x * cellSize, y * cellSize, cellSize, cellSize);
}
