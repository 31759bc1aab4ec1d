import { pixelPicture } from '../pattern/draw-pattern.ts';
import { fillDisc, ROUND } from '../pattern/round-bead.ts';
import { clamp } from '../shell/clamp.ts';
import {
  type BeadStyle,
  BOARD,
  boardCells,
  type CellPlaces,
  DIMMED,
  drawCells,
  EDGE,
  paintPeg,
} from './board-cells.ts';
import { boardArea, PAD } from './board-geometry.ts';
import { drawingCanvas, SpriteSheet } from './sprites.ts';
import type { BeadingGuide } from './types.ts';

type Context = CanvasRenderingContext2D;

/** Below this many layout pixels a cell, beads are squares. */
const SMALLEST_BEAD = 2.5;

interface Kept {
  /** All that decides how the picture looks. */
  of: unknown[];
  canvas: HTMLCanvasElement;
}

/** The whole board seen from afar, with no ground: too many cells to draw each in every frame. */
export class BoardPicture {
  private whole: Kept | null = null;
  /** The dimmed board, which is the same for every lit colour. */
  private dimmed: Kept | null = null;

  get(guide: BeadingGuide, outlined: boolean, zooming: boolean): HTMLCanvasElement {
    const squares = guide.scale < SMALLEST_BEAD;
    const of = [guide.hexGrid, guide.mirrored, guide.currentHex, outlined, squares];
    // From discs to squares it changes when the fingers are lifted.
    const told = zooming ? of.length - 1 : of.length;
    if (!this.whole?.of.slice(0, told).every((value, at) => value === of[at])) {
      this.whole = { of, canvas: this.paint(guide, outlined, squares) };
    }
    return this.whole.canvas;
  }

  private paint(guide: BeadingGuide, outlined: boolean, squares: boolean): HTMLCanvasElement {
    if (guide.currentHex === null) return paintAlike(guide, false, squares);
    const of = [guide.hexGrid, guide.mirrored, squares];
    if (!this.dimmed?.of.every((value, at) => value === of[at])) {
      this.dimmed = { of, canvas: paintAlike(guide, true, squares) };
    }
    return lightUp(guide, outlined, squares, this.dimmed.canvas);
  }
}

function placesOf({ board }: BeadingGuide): CellPlaces & { length: number } {
  const span = board + 2 * PAD;
  const side = clamp(Math.floor(2000 / span), 4, 12);
  const place = (cell: number) => cell * side;
  return { side, length: span * side, left: place, top: place };
}

/** All beads, lit or dimmed, and the bare pegs: enlarged from one pixel a cell and cut to shape all at once. */
function paintAlike(guide: BeadingGuide, dimmed: boolean, squares: boolean): HTMLCanvasElement {
  const { cols, rows, firstColumn, firstRow, board } = guide;
  const { side, length, left, top } = placesOf(guide);
  const colours = pixelPicture(cols, rows, (x, y) => guide.hexGrid[y][x]);
  const layColours = (context: Context) =>
    context.drawImage(colours, left(firstColumn), top(firstRow), cols * side, rows * side);

  const beads = drawingCanvas(length, length);
  beads.imageSmoothingEnabled = false;
  beads.globalAlpha = dimmed ? DIMMED : 1;
  layColours(beads);
  beads.globalAlpha = 1;
  if (squares) return beads.canvas;
  const fill = (operation: GlobalCompositeOperation, paint: (tile: Context) => void) => {
    beads.globalCompositeOperation = operation;
    beads.fillStyle = tiled(beads, side, paint);
    beads.fillRect(0, 0, length, length);
  };
  if (!dimmed) fill('source-atop', (tile) => paintRelief(tile, side));
  fill('destination-in', (tile) => paintShape(tile, side, dimmed));

  const pegs = drawingCanvas(length, length);
  pegs.imageSmoothingEnabled = false;
  pegs.fillStyle = tiled(pegs, side, (tile) => paintPeg(tile, side));
  pegs.fillRect(left(PAD), top(PAD), board * side, board * side);
  pegs.globalCompositeOperation = 'destination-out';
  layColours(pegs);
  pegs.globalCompositeOperation = 'source-over';
  pegs.drawImage(beads.canvas, 0, 0);
  return pegs.canvas;
}

function tiled(context: Context, side: number, paint: (tile: Context) => void): CanvasPattern {
  const tile = drawingCanvas(side, side);
  paint(tile);
  return context.createPattern(tile.canvas, 'repeat') as CanvasPattern;
}

/** A bead's edge, as it looks on the board, and its hole. */
function paintRelief(tile: Context, side: number): void {
  fillDisc(tile, side, ROUND.bead, BOARD);
  fillDisc(tile, side, ROUND.bead, EDGE);
  tile.globalCompositeOperation = 'destination-out';
  fillDisc(tile, side, ROUND.bead - 0.08, '#000000');
  tile.globalCompositeOperation = 'source-over';
  fillDisc(tile, side, ROUND.hole, ROUND.holeColour);
}

/** Through a dimmed bead the board shows. */
function paintShape(tile: Context, side: number, isOpen: boolean): void {
  fillDisc(tile, side, ROUND.bead, '#000000');
  if (!isOpen) return;
  tile.globalCompositeOperation = 'destination-out';
  fillDisc(tile, side, ROUND.hole, '#000000');
}

/** Paints the lit colour's few beads over a copy of the dimmed board. */
function lightUp(
  guide: BeadingGuide,
  outlined: boolean,
  squares: boolean,
  under: HTMLCanvasElement,
): HTMLCanvasElement {
  const places = placesOf(guide);
  const { side, left, top } = places;
  const context = drawingCanvas(places.length, places.length);
  context.drawImage(under, 0, 0);
  const cells = boardCells(guide, boardArea(guide), guide.currentHex);
  context.fillStyle = guide.currentHex ?? '';
  cells.keys.forEach((_hex, at) => {
    const square = [left(cells.columns[at]), top(cells.rows[at]), side, side] as const;
    if (squares) context.fillRect(...square);
    else context.clearRect(...square);
  });
  if (squares) return context.canvas;
  const style: BeadStyle = {
    currentHex: guide.currentHex,
    outlined,
    written: { lit: false, dimmed: false },
  };
  drawCells(new SpriteSheet(), context, cells, style, places);
  return context.canvas;
}
