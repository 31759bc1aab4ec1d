/*
 * Paints a pattern as round beads by compositing whole-canvas layers instead of drawing bead by
 * bead. Flat squares go down first and leave empty cells clear; that transparency then decides
 * where the bead tile and where the peg tile may land. Rims and grid follow on top. Each tile is
 * exactly one cell wide and repeats from the canvas origin, so cells must start at multiples of
 * `cellSize`.
 */
import { readableCanvas } from '../shell/picture.ts';
import { isBright } from './colour.ts';
import { drawCells, drawGrid } from './draw-pattern.ts';
import { fillDisc, ROUND } from './round-bead.ts';
import type { PixelData } from './types.ts';

const BOARD = '#ffffff';
const PALE_FROM = 230;

interface BeadsView {
  highlight: string | null;
  showGrid: boolean;
  areRound: boolean;
}

/** The pattern as beads on a white pegboard; where these would be too small, as plain squares. */
export function drawBeads(context: CanvasRenderingContext2D, pattern: PixelData, view: BeadsView): void {
  const { width, height } = context.canvas;
  // `createPattern` may return null, in which case the layer is filled with the plain board
  // colour.
  const fill = (operation: GlobalCompositeOperation, style: string | CanvasPattern | null) => {
    context.globalCompositeOperation = operation;
    context.fillStyle = style ?? BOARD;
    context.fillRect(0, 0, width, height);
  };
  context.clearRect(0, 0, width, height);
  // Without photo colours the empty cells stay transparent, which both fills below depend on.
  drawCells(context, pattern, { ...view, rawPixelColors: [] });
  if (view.areRound) {
    // A bead's hole and surroundings, and a bare peg, look the same everywhere: one tile each, repeated.
    fill('source-atop', context.createPattern(beadTile(pattern.cellSize), 'repeat'));
    // This goes behind what is there, so it shows only in cells that are still clear. It has to
    // follow the bead tile, which would otherwise cover the pegs as well.
    fill('destination-over', context.createPattern(pegTile(pattern.cellSize), 'repeat'));
    context.globalCompositeOperation = 'source-over';
    drawRims(context, pattern, view.highlight);
  } else fill('destination-over', BOARD);
  // Left at `destination-over`, the grid would be drawn behind the opaque picture and vanish.
  context.globalCompositeOperation = 'source-over';
  if (view.showGrid) drawGrid(context, pattern);
}

/** Without a rim a white bead looks like a bare peg. */
function drawRims(context: CanvasRenderingContext2D, pattern: PixelData, highlight: string | null): void {
  const { cellSize: side, colorMap, pixelColors } = pattern;
  // While a colour is highlighted the other beads are drawn dark, so they need no rim even if
  // their own colour is pale.
  const pale = new Set(
    [...colorMap.keys()].filter((hex) => isBright(hex, PALE_FROM) && (!highlight || hex === highlight)),
  );
  if (!pale.size) return;
  // As a tile, too: to stroke thousands of circles takes Safari seconds.
  context.fillStyle = context.createPattern(rimTile(side), 'repeat') ?? '';
  pixelColors.forEach((row, gy) => {
    let from = 0;
    // Runs one step past the row's end, where the missing bead closes a last run. Pale beads in
    // columns 2 to 4 become one rectangle at column 5, three cells wide.
    for (let gx = 0; gx <= row.length; gx++) {
      if (pale.has(row[gx]?.hex ?? '')) continue;
      if (gx > from) context.fillRect(from * side, gy * side, (gx - from) * side, side);
      from = gx + 1;
    }
  });
}

function rimTile(side: number): HTMLCanvasElement {
  const tile = readableCanvas(side, side);
  tile.lineWidth = 0.04 * side;
  tile.strokeStyle = 'rgba(27,43,36,0.28)';
  tile.beginPath();
  // The radius is reduced by half the line width, so the stroke's outer edge lies at `ROUND.bead /
  // 2` of a side. An angle of 7 is more than a full turn and closes the circle.
  tile.arc(side / 2, side / 2, ((ROUND.bead - 0.04) / 2) * side, 0, 7);
  tile.stroke();
  return tile.canvas;
}

function boardTile(side: number): CanvasRenderingContext2D {
  const tile = readableCanvas(side, side);
  tile.fillStyle = BOARD;
  tile.fillRect(0, 0, side, side);
  return tile;
}

function beadTile(side: number): HTMLCanvasElement {
  const tile = boardTile(side);
  // Cuts a clear disc into the white square so that the bead's colour shows through; only the
  // opacity of the black counts. The hole is then painted back into its middle.
  tile.globalCompositeOperation = 'destination-out';
  fillDisc(tile, side, ROUND.bead, '#000000');
  tile.globalCompositeOperation = 'source-over';
  fillDisc(tile, side, ROUND.hole, ROUND.holeColour);
  return tile.canvas;
}

function pegTile(side: number): HTMLCanvasElement {
  const tile = boardTile(side);
  fillDisc(tile, side, ROUND.peg, '#d9e2d0');
  return tile.canvas;
}
