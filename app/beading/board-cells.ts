import { isBright } from '../pattern/colour.ts';
import { fillDisc, ROUND } from '../pattern/round-bead.ts';
import { type Area, boardArea, overlap, PAD } from './board-geometry.ts';
import type { SpriteSheet } from './sprites.ts';
import type { BeadingGuide } from './types.ts';

type Context = CanvasRenderingContext2D;

export const BOARD = '#fdfdfd';
const PEG = 'peg';
const PEG_COLOUR = '#dfe3df';
export const EDGE = 'rgba(27,43,36,0.25)';
/** Around lit beads that are nearly white. They would be lost among the dimmed ones. */
const PALE_EDGE = 'rgba(27,43,36,0.7)';
const PALE_FROM = 220;
export const DIMMED = 0.22;

/** Where cells lie on a canvas, in its pixels. */
export interface CellPlaces {
  side: number;
  left(column: number): number;
  top(row: number): number;
}

/** Whether something is written on the beads that are lit, and on the dimmed ones. These have no hole. */
export interface Written {
  lit: boolean;
  dimmed: boolean;
}

/** How beads look. */
export interface BeadStyle {
  currentHex: string | null;
  /** A white rim on the beads of the current colour. */
  outlined: boolean;
  written: Written;
}

export interface BoardCells {
  /** Colours, or `PEG`. */
  keys: string[];
  columns: number[];
  rows: number[];
}

/** The beads and bare pegs in a part of the board, or one colour's beads; a pattern that hangs over the margin is cut off there. */
export function boardCells(guide: BeadingGuide, area: Area, hex?: string | null): BoardCells {
  const { x0, y0, x1, y1 } = overlap(area, boardArea(guide));
  const cells: BoardCells = { keys: [], columns: [], rows: [] };
  const isPeg = (place: number) => place >= PAD && place < PAD + guide.board;
  for (let y = y0; y < y1; y++) {
    for (let x = x0; x < x1; x++) {
      const key =
        guide.hexGrid[y - guide.firstRow]?.[x - guide.firstColumn] ?? (isPeg(x) && isPeg(y) ? PEG : null);
      if (!key || (hex && key !== hex)) continue;
      cells.keys.push(key);
      cells.columns.push(x);
      cells.rows.push(y);
    }
  }
  return cells;
}

export function drawCells(
  sprites: SpriteSheet,
  context: Context,
  { keys, columns, rows }: BoardCells,
  style: BeadStyle,
  { side, left, top }: CellPlaces,
): void {
  sprites.prepare(JSON.stringify(style), side, new Set(keys), (sheet, key) => {
    if (key === PEG) paintPeg(sheet, side);
    else paintBead(sheet, key, side, style);
  });
  keys.forEach((key, at) => {
    sprites.draw(context, key, left(columns[at]), top(rows[at]));
  });
}

export const paintPeg = (context: Context, side: number): void =>
  fillDisc(context, side, ROUND.peg, PEG_COLOUR);

function paintBead(context: Context, hex: string, side: number, style: BeadStyle): void {
  const lit = hex === style.currentHex;
  const dimmed = style.currentHex !== null && !lit;
  context.globalAlpha = dimmed ? DIMMED : 1;
  const rim = lit && style.outlined;
  if (rim) fillDisc(context, side, 1, '#ffffff');
  const width = rim ? 0.9 : ROUND.bead;
  // White beads would be lost on the board.
  const pale = lit && isBright(hex, PALE_FROM);
  if (!dimmed) fillDisc(context, side, width, pale ? PALE_EDGE : EDGE);
  fillDisc(context, side, dimmed ? width : width - 0.08, hex);
  context.globalAlpha = 1;
  if (dimmed ? style.written.dimmed : style.written.lit) return;
  // Through a dimmed bead the board shows.
  if (dimmed) context.globalCompositeOperation = 'destination-out';
  fillDisc(context, side, ROUND.hole, dimmed ? '#000000' : ROUND.holeColour);
}
