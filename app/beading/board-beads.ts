import { type BeadStyle, BOARD, boardCells, drawCells } from './board-cells.ts';
import { type Area, PAD, RULER } from './board-geometry.ts';
import { BoardPicture } from './board-picture.ts';
import { MovingLayer, SpriteSheet } from './sprites.ts';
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

/** More cells than this on the screen are drawn from a picture of the whole board, while zooming even fewer. */
const MOST_CELLS = 6000;
const MOST_CELLS_ZOOMING = 1500;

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

/** Whether the surface shows more cells than can be drawn one by one in a frame. */
export const isCrowded = ({ width, height }: Surface, { scale }: BeadingGuide, zooming: boolean): boolean =>
  (width * height) / scale ** 2 > (zooming ? MOST_CELLS_ZOOMING : MOST_CELLS);

interface BeadView extends Pick<BeadStyle, 'outlined' | 'written'> {
  zooming: boolean;
}

/** The board with its pegs and beads: the current colour lit, the others dimmed. */
export class BeadLayer {
  private readonly layer = new MovingLayer();
  private readonly sprites = new SpriteSheet();
  private readonly picture = new BoardPicture();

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
      context.drawImage(this.picture.get(guide, outlined, zooming), ...board);
      return;
    }
    const style: BeadStyle = { currentHex: guide.currentHex, outlined, written };
    const of = zooming ? null : [guide.hexGrid, guide.mirrored, guide.scale, JSON.stringify(style)];
    this.layer.draw(context, of, raster.place, (target, area) => {
      layBoard(target);
      drawCells(this.sprites, target, boardCells(guide, raster.cellsIn(area)), style, raster);
    });
  }
}
