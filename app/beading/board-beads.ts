import { isBright } from '../pattern/colour.ts';
import { fillDisc, ROUND } from '../pattern/round-bead.ts';
import { clamp } from '../shell/clamp.ts';
import { type Area, overlap, PAD, RULER } from './board-geometry.ts';
import { drawingCanvas, MovingLayer, SpriteSheet } from './sprites.ts';
import type { BeadingGuide } from './types.ts';

type Context = CanvasRenderingContext2D;

/** What the board is drawn on; sizes in layout pixels, with `ratio` device pixels each. */
export interface Surface {
  context: Context;
  width: number;
  height: number;
  ratio: number;
}

export const GROUND = '#17171a';
const BOARD = '#fdfdfd';
const PEG = 'peg';
const PEG_COLOUR = '#dfe3df';
const EDGE = 'rgba(27,43,36,0.25)';
/** Around lit beads that are nearly white. They would be lost among the dimmed ones. */
const PALE_EDGE = 'rgba(27,43,36,0.7)';
const PALE_FROM = 220;
const DIMMED = 0.22;

/** More cells than this on the screen are drawn from a picture of the whole board, while zooming even fewer. */
const MOST_CELLS = 6000;
const MOST_CELLS_ZOOMING = 1500;
/** Below this many layout pixels a cell, beads are squares. */
const SMALLEST_BEAD = 2.5;

/**
 * Where the board's cells lie on the surface, in whole device pixels: they keep their distances while the board moves,
 * so nothing shimmers.
 */
export function cellRaster({ scale, panX, panY }: BeadingGuide, ratio: number) {
  const cell = scale * ratio;
  const place: [left: number, top: number] = [Math.round(panX * ratio), Math.round(panY * ratio)];
  const [left, top] = place;
  return {
    place,
    side: Math.max(1, Math.round(cell)),
    left: (column: number) => left + Math.round(column * cell),
    top: (row: number) => top + Math.round(row * cell),
    /** The board's cells in an area of the surface. */
    cellsIn: ({ x0, y0, x1, y1 }: Area): Area => ({
      x0: Math.floor((x0 - left - 1) / cell),
      y0: Math.floor((y0 - top - 1) / cell),
      x1: Math.ceil((x1 - left + 1) / cell),
      y1: Math.ceil((y1 - top + 1) / cell),
    }),
  };
}

type CellRaster = ReturnType<typeof cellRaster>;

/** Whether the surface shows more cells than can be drawn one by one in a frame. */
export const isCrowded = ({ width, height }: Surface, { scale }: BeadingGuide, zooming: boolean): boolean =>
  (width * height) / scale ** 2 > (zooming ? MOST_CELLS_ZOOMING : MOST_CELLS);

/** Whether something is written on the beads that are lit, and on the dimmed ones. These have no hole. */
export interface Written {
  lit: boolean;
  dimmed: boolean;
}

/** How the beads of a frame look. */
interface BeadStyle {
  currentHex: string | null;
  /** A white rim on the beads of the current colour. */
  outlined: boolean;
  written: Written;
  squares: boolean;
}

interface BeadView extends Pick<BeadStyle, 'outlined' | 'written'> {
  zooming: boolean;
}

/** The board with its pegs and beads: the current colour lit, the others dimmed. */
export class BeadLayer {
  private readonly layer = new MovingLayer();
  private readonly sprites = new SpriteSheet();
  private picture: { of: unknown[]; canvas: HTMLCanvasElement } | null = null;
  private dimmed: { of: unknown[]; canvas: HTMLCanvasElement } | null = null;

  draw(surface: Surface, guide: BeadingGuide, { outlined, written, zooming }: BeadView): void {
    const { context, ratio } = surface;
    const raster = cellRaster(guide, ratio);
    const { left, top } = raster;
    const span = guide.board + 2 * PAD;
    const board = [left(0), top(0), left(span) - left(0), top(span) - top(0)] as const;
    const layBoard = (target: Context) => {
      target.fillStyle = GROUND;
      target.fillRect(0, 0, target.canvas.width, target.canvas.height);
      target.fillStyle = BOARD;
      // The rulers lie on it too.
      const rim = Math.max(0, Math.round(RULER * ratio - PAD * guide.scale * ratio));
      const [x, y, width, height] = board;
      target.fillRect(x - rim, y - rim, width + 2 * rim, height + 2 * rim);
    };
    context.setTransform(1, 0, 0, 1, 0, 0);
    if (isCrowded(surface, guide, zooming)) {
      layBoard(context);
      context.imageSmoothingEnabled = true;
      context.drawImage(this.boardPicture(guide, outlined, zooming), ...board);
      return;
    }
    const style: BeadStyle = { currentHex: guide.currentHex, outlined, written, squares: false };
    const of = zooming ? null : [guide.hexGrid, guide.mirrored, guide.scale, JSON.stringify(style)];
    this.layer.draw(context, of, raster.place, (target, area) => {
      layBoard(target);
      drawCells(this.sprites, target, boardCells(guide, raster.cellsIn(area)), style, raster);
    });
  }

  /** The whole board as a picture, painted again when something on it has changed. */
  private boardPicture(guide: BeadingGuide, outlined: boolean, zooming: boolean): HTMLCanvasElement {
    const squares = guide.scale < SMALLEST_BEAD;
    const of = [guide.hexGrid, guide.mirrored, guide.currentHex, outlined, squares];
    // To paint a large board takes longer than fingers wait: from discs to squares it changes when they are lifted.
    const told = zooming ? of.length - 1 : of.length;
    if (this.picture?.of.slice(0, told).every((value, at) => value === of[at])) return this.picture.canvas;
    const canvas = this.paintBoard(guide, outlined, squares);
    this.picture = { of, canvas };
    return canvas;
  }

  /** The lit colour's few beads are painted over the dimmed board, which is the same for every colour. */
  private paintBoard(guide: BeadingGuide, outlined: boolean, squares: boolean): HTMLCanvasElement {
    const style: BeadStyle = {
      currentHex: guide.currentHex,
      outlined,
      written: { lit: false, dimmed: false },
      squares,
    };
    const cells = boardCells(guide, { x0: 0, y0: 0, x1: guide.board + 2 * PAD, y1: guide.board + 2 * PAD });
    if (guide.currentHex === null) return paintCells(guide, cells, style);
    const of = [guide.hexGrid, guide.mirrored, squares];
    if (!this.dimmed?.of.every((value, at) => value === of[at])) {
      this.dimmed = { of, canvas: paintCells(guide, cells, { ...style, currentHex: NO_COLOUR }) };
    }
    return paintCells(guide, cellsOf(cells, guide.currentHex), style, this.dimmed?.canvas);
  }
}

/** Lights none of the pattern's beads. */
const NO_COLOUR = '';

/** Paints cells of the whole board on a picture of their own, over a copy of another one. */
function paintCells(
  guide: BeadingGuide,
  cells: BoardCells,
  style: BeadStyle,
  under?: HTMLCanvasElement,
): HTMLCanvasElement {
  const span = guide.board + 2 * PAD;
  const side = clamp(Math.floor(2000 / span), 4, 12);
  const place = (cell: number) => cell * side;
  const context = drawingCanvas(span * side, span * side);
  context.fillStyle = BOARD;
  context.fillRect(0, 0, span * side, span * side);
  if (under) {
    context.drawImage(under, 0, 0);
    cells.keys.forEach((_key, at) => {
      context.fillRect(place(cells.columns[at]), place(cells.rows[at]), side, side);
    });
  }
  drawCells(new SpriteSheet(), context, cells, style, { side, left: place, top: place });
  return context.canvas;
}

interface BoardCells {
  /** Colours, or `PEG`. */
  keys: string[];
  columns: number[];
  rows: number[];
}

/** The beads and bare pegs in a part of the board; a pattern that hangs over the margin is cut off there. */
function boardCells(guide: BeadingGuide, area: Area): BoardCells {
  const span = guide.board + 2 * PAD;
  const { x0, y0, x1, y1 } = overlap(area, { x0: 0, y0: 0, x1: span, y1: span });
  const cells: BoardCells = { keys: [], columns: [], rows: [] };
  const isPeg = (place: number) => place >= PAD && place < PAD + guide.board;
  for (let y = y0; y < y1; y++) {
    for (let x = x0; x < x1; x++) {
      const key =
        guide.hexGrid[y - guide.firstRow]?.[x - guide.firstColumn] ?? (isPeg(x) && isPeg(y) ? PEG : null);
      if (!key) continue;
      cells.keys.push(key);
      cells.columns.push(x);
      cells.rows.push(y);
    }
  }
  return cells;
}

/** Those in one colour. */
function cellsOf({ keys, columns, rows }: BoardCells, hex: string): BoardCells {
  const wanted = keys.flatMap((key, at) => (key === hex ? [at] : []));
  return {
    keys: wanted.map(() => hex),
    columns: wanted.map((at) => columns[at]),
    rows: wanted.map((at) => rows[at]),
  };
}

function drawCells(
  sprites: SpriteSheet,
  context: Context,
  { keys, columns, rows }: BoardCells,
  style: BeadStyle,
  { side, left, top }: Pick<CellRaster, 'side' | 'left' | 'top'>,
): void {
  sprites.prepare(JSON.stringify(style), side, new Set(keys), (sheet, key) => {
    if (key !== PEG) paintBead(sheet, key, side, style);
    else if (!style.squares) fillDisc(sheet, side, ROUND.peg, PEG_COLOUR);
  });
  keys.forEach((key, at) => {
    sprites.draw(context, key, left(columns[at]), top(rows[at]));
  });
}

function paintBead(context: Context, hex: string, side: number, style: BeadStyle): void {
  const lit = hex === style.currentHex;
  const dimmed = style.currentHex !== null && !lit;
  context.globalAlpha = dimmed ? DIMMED : 1;
  if (style.squares) {
    context.fillStyle = hex;
    context.fillRect(0, 0, side, side);
    return;
  }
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
