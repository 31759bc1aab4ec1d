/*
 * Paints one frame of the beading board onto a canvas, or a picture in its place for comparison.
 * The beads come first, then blocks, guide lines, marks, the dragged box, labels, rulers and the
 * cross, each over the ones before. Beads and marks are placed in whole device pixels, the other
 * overlays in layout pixels, so the canvas transform changes on the way and has to be put back.
 * Positions come from the guide's pan and scale, with the pattern shifted by its first column and
 * row.
 */
import { clamp } from '../shell/clamp.ts';
import { BeadLayer, cellRaster, GROUND, isCrowded, type Surface } from './board-beads.ts';
import { type Area, blocksOf, boxArea, PAD, RULER, rulerStep, visibleBounds } from './board-geometry.ts';
import { LabelLayer, whatIsWritten } from './board-labels.ts';
import { SpriteSheet } from './sprites.ts';
import type { BeadingGuide, DraggedBox } from './types.ts';

type Context = CanvasRenderingContext2D;

/** What the user has chosen for every board. */
interface BoardSettings {
  hlStroke: boolean;
  centerCross: boolean;
}

const DONE = '34,197,94';
const PICKED = '#FF4D6D';

/** Layout pixels a cell from which a tick can be seen. */
const TICKS_FROM = 8;

/** Draws the guide's board with all that lies on it. `zooming` leaves out what takes too long for a frame. */
export class BoardPainter {
  private readonly beads = new BeadLayer();
  private readonly labels = new LabelLayer();
  private readonly ticks = new SpriteSheet();

  draw(surface: Surface, guide: BeadingGuide, settings: BoardSettings, zooming: boolean): void {
    const { context, width, height, ratio } = surface;
    const visible = visibleBounds(guide, width, height);
    // Settled before the beads are drawn, because a bead that carries text gets no hole. On a
    // crowded board nothing is written.
    const written = whatIsWritten(guide, isCrowded(surface, guide, zooming));
    this.beads.draw(surface, guide, { outlined: settings.hlStroke, written, zooming });

    // The bead layer leaves the transform at device pixels; what follows counts in layout pixels.
    context.setTransform(ratio, 0, 0, ratio, 0, 0);
    if (guide.block.on) drawBlocks(context, guide);
    if (guide.lines.on) drawGuideLines(context, guide);
    this.drawMarks(surface, guide, visible);
    if (guide.box) drawBox(context, guide, guide.box);
    // Testing `lit` is enough: dimmed beads are written on only from a larger scale than lit ones,
    // so never alone.
    if (written.lit) this.labels.draw(surface, guide, written, zooming);
    drawRulers(surface, guide);
    if (settings.centerCross) drawCross(surface, guide.scale);
  }

  private drawMarks(surface: Surface, guide: BeadingGuide, visible: Area): void {
    const { context, ratio } = surface;
    const { side, left, top } = cellRaster(guide, ratio);
    // A cell's number in the set is its row times the columns plus its column, counted within the
    // pattern and not the board.
    const marked = (x: number, y: number) => guide.mark.set.has(y * guide.cols + x);
    const withTick = guide.scale >= TICKS_FROM;
    context.setTransform(1, 0, 0, 1, 0, 0);
    // The sprite has to match the present cell side before the loop below draws it.
    if (withTick) this.ticks.prepare('', side, new Set(['tick']), paintTick);
    for (let y = visible.y0; y < visible.y1; y++) {
      for (let x = visible.x0; x < visible.x1; x++) {
        if (!marked(x, y)) continue;
        // Neighbouring marks in a row share one rectangle. With columns 3, 4 and 5 marked, `from`
        // stays 3, x stops at 5, and the fill reaches up to the left edge of column 6. The outer
        // loop then goes on behind the run.
        const from = x;
        while (x + 1 < visible.x1 && marked(x + 1, y)) x++;
        const [sx, sy] = [left(guide.firstColumn + from), top(guide.firstRow + y)];
        context.fillStyle = `rgba(${DONE},0.55)`;
        context.fillRect(sx, sy, left(guide.firstColumn + x + 1) - sx, top(guide.firstRow + y + 1) - sy);
        for (let at = from; withTick && at <= x; at++) {
          this.ticks.draw(context, 'tick', left(guide.firstColumn + at), sy);
        }
      }
    }
    // Back to layout pixels, which the box drawn next relies on.
    context.setTransform(ratio, 0, 0, ratio, 0, 0);
  }
}

function clearSurface({ context, width, height, ratio }: Surface): void {
  context.setTransform(ratio, 0, 0, ratio, 0, 0);
  context.fillStyle = GROUND;
  context.fillRect(0, 0, width, height);
}

/** The picture as large as fits, in place of the board. */
export function drawCompared(
  surface: Surface,
  picture: CanvasImageSource,
  size: { width: number; height: number },
) {
  const { context, width, height } = surface;
  // The smaller ratio keeps the whole picture in sight. A 50 by 50 picture on a 400 by 600 surface
  // gets min(8, 12) = 8, so it is 400 wide and high and starts at y = 100.
  const scale = Math.min(width / size.width, height / size.height);
  const [w, h] = [size.width * scale, size.height * scale];
  // Also sets the transform to layout pixels, which the coordinates below need.
  clearSurface(surface);
  // A saved pattern has one pixel a bead.
  context.imageSmoothingEnabled = scale < 1;
  context.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h);
}

function drawBlocks(context: Context, guide: BeadingGuide): void {
  const { active, done } = guide.block;
  const { scale: cell } = guide;
  context.save();
  context.textAlign = 'left';
  context.textBaseline = 'top';
  // Twice the cell size within limits: cells of 4 give 10 px, cells of 7 give 14, cells of 12 give
  // 18.
  context.font = `700 ${clamp(2 * cell, 10, 18)}px sans-serif`;
  context.lineJoin = 'round';
  // The position in this order is what `active` and `done` refer to, and one less than the number
  // shown.
  blocksOf(guide).order.forEach(({ x0, y0, x1, y1 }, position) => {
    const [x, y] = [(guide.firstColumn + x0) * cell + guide.panX, (guide.firstRow + y0) * cell + guide.panY];
    const [w, h] = [(x1 - x0) * cell, (y1 - y0) * cell];
    const picked = position === active;
    // Finished blocks turn green, even the picked one. The others are darkened only while some
    // block is picked, which itself stays clear.
    if (done.has(position) || (active >= 0 && !picked)) {
      context.fillStyle = done.has(position) ? `rgba(${DONE},0.3)` : 'rgba(23,23,26,0.55)';
      context.fillRect(x, y, w, h);
    }
    // A dark edge under the white keeps it in sight on the bare board.
    context.strokeStyle = 'rgba(23,23,26,0.4)';
    context.lineWidth = 3;
    context.strokeRect(x, y, w, h);
    context.lineWidth = picked ? 2.5 : 1;
    context.strokeStyle = picked ? PICKED : 'rgba(255,255,255,0.55)';
    context.strokeRect(x, y, w, h);
    // Ends only this block's turn: its outline is drawn, but the cells are too small for a number.
    if (cell <= 2) return;
    const number = String(position + 1);
    context.strokeStyle = 'rgba(23,23,26,0.4)';
    context.lineWidth = 3;
    context.strokeText(number, x + 3, y + 3);
    context.fillStyle = picked ? PICKED : 'rgba(255,255,255,0.85)';
    context.fillText(number, x + 3, y + 3);
  });
  context.restore();
}

/** What kind of line lies on a boundary between cells. */
function guideLine(boundary: number, { solid, dash }: BeadingGuide['lines']): 'solid' | 'dashed' | null {
  // Solid wins where both would fit: with solid 10 and dash 5, boundary 20 is solid, 15 dashed and
  // 12 bare. Negative boundaries, which an offset produces, work as well, since -0 equals 0.
  if (boundary % solid === 0) return 'solid';
  return boundary % dash === 0 ? 'dashed' : null;
}

function drawGuideLines(context: Context, guide: BeadingGuide): void {
  const { scale: cell, lines } = guide;
  const x = (column: number) => (guide.firstColumn + column) * cell + guide.panX;
  const y = (row: number) => (guide.firstRow + row) * cell + guide.panY;
  context.strokeStyle = lines.colour;
  const line = (boundary: number, fromX: number, fromY: number, toX: number, toY: number) => {
    const kind = guideLine(boundary, lines);
    if (!kind) return;
    context.lineWidth = kind === 'solid' ? lines.width : 0.6 * lines.width;
    // Dashes grow with the cells, 7 on and 5 off at a cell of 20, but stay at least 2 long.
    context.setLineDash(kind === 'solid' ? [] : [Math.max(2, 0.35 * cell), Math.max(2, 0.25 * cell)]);
    context.beginPath();
    context.moveTo(fromX, fromY);
    context.lineTo(toX, toY);
    context.stroke();
  };
  // Runs to `cols` inclusive, as there is one boundary more than cells. The offset moves the
  // pattern of lines: with offX 3 and solid 10, solid lines lie at 3, 13 and 23.
  for (let i = 0; i <= guide.cols; i++) line(i - lines.offX, x(i), y(0), x(i), y(guide.rows));
  for (let i = 0; i <= guide.rows; i++) line(i - lines.offY, x(0), y(i), x(guide.cols), y(i));
  // Otherwise the rulers' borders and the cross would come out dashed.
  context.setLineDash([]);
}

function paintTick(context: Context, _key: string, side: number): void {
  context.strokeStyle = '#ffffff';
  context.lineWidth = Math.max(1, 0.12 * side);
  context.lineCap = 'round';
  context.lineJoin = 'round';
  context.beginPath();
  context.moveTo(0.25 * side, 0.52 * side);
  context.lineTo(0.45 * side, 0.72 * side);
  context.lineTo(0.78 * side, 0.3 * side);
  context.stroke();
}

/**
 * boxArea sorts the corners and includes the last cell, so a drag from column 5 back to 2 outlines
 * four columns, and a box within one cell is still one cell large.
 */
function drawBox(context: Context, guide: BeadingGuide, box: DraggedBox): void {
  const { x0, y0, x1, y1 } = boxArea(box);
  const { scale: cell } = guide;
  context.strokeStyle = '#2563eb';
  context.lineWidth = 2;
  context.setLineDash([6, 4]);
  context.strokeRect(
    (guide.firstColumn + x0) * cell + guide.panX,
    (guide.firstRow + y0) * cell + guide.panY,
    (x1 - x0) * cell,
    (y1 - y0) * cell,
  );
  context.setLineDash([]);
}

type Bar = [x: number, y: number, width: number, height: number];

/** The pegs' numbers along all four sides. A side that has left the screen leaves its ruler at the screen's edge. */
function drawRulers({ context, width, height }: Surface, guide: BeadingGuide): void {
  const { scale: cell, board, panX, panY } = guide;
  context.font = '10px ui-monospace, Menlo, monospace';
  context.textAlign = 'center';
  context.textBaseline = 'middle';

  // Just outside the first or last peg, but held within the screen. At a cell of 20 and a pan of
  // -100 the leading ruler would start at -98 and is held at 0.
  const placeOf = (before: boolean, pan: number, length: number) =>
    clamp(before ? PAD * cell + pan - RULER : (PAD + board) * cell + pan, 0, length - RULER);
  const ruler = (across: boolean, before: boolean) => {
    // The first pair runs along the ruler, the second across it, so the same code serves both
    // directions.
    const [pan, length, crossPan, depth] = across ? [panX, width, panY, height] : [panY, height, panX, width];
    const [from, to] = [Math.max(0, PAD * cell + pan), Math.min(length, (PAD + board) * cell + pan)];
    // None of the pegs is in sight in this direction.
    if (to <= from) return;
    const at = placeOf(before, crossPan, depth);
    const bar: Bar = across ? [from, at, to - from, RULER] : [at, from, RULER, to - from];
    context.fillStyle = 'rgba(255,255,255,0.92)';
    context.fillRect(...bar);
    context.strokeStyle = 'rgba(0,0,0,0.1)';
    context.lineWidth = 0.5;
    context.strokeRect(...bar);

    // Where two rulers cross, numbers of both would mix.
    const [least, most] = [placeOf(true, pan, length) + RULER, placeOf(false, pan, length)];
    context.fillStyle = '#666';
    const step = rulerStep(cell, across ? 28 : 20);
    // Pegs count from 1. With a cell of 20 and a pan of -100 the first one in sight is 5; at a
    // step of 2 the labels begin at 6, whose centre lies at (1 + 6 - 0.5) * 20 - 100 = 30.
    const first = Math.max(1, Math.floor(-pan / cell - PAD) + 1);
    const last = Math.min(board, Math.ceil((length - pan) / cell - PAD));
    for (let peg = Math.ceil(first / step) * step; peg <= last; peg += step) {
      const place = (PAD + peg - 0.5) * cell + pan;
      if (place <= least || place >= most) continue;
      if (across) context.fillText(String(peg), place, at + RULER / 2);
      else writeTurned(context, String(peg), at + RULER / 2, place, before ? -1 : 1);
    }
  };
  for (const before of [true, false]) for (const across of [true, false]) ruler(across, before);
}

function writeTurned(context: Context, text: string, x: number, y: number, quarterTurns: number): void {
  context.save();
  // Moving the origin before turning makes the text turn about its own centre, given the centred
  // alignment set by drawRulers.
  context.translate(x, y);
  context.rotate((quarterTurns * Math.PI) / 2);
  context.fillText(text, 0, 0);
  context.restore();
}

function drawCross({ context, width, height }: Surface, scale: number): void {
  const length = Math.max(20, 5 * scale);
  // The middle of the surface, not of the board, so the cross stays put while the board moves.
  // Half a pixel keeps a thin line from straddling two pixels where the middle is a whole number.
  const [x, y] = [width / 2 + 0.5, height / 2 + 0.5];
  context.strokeStyle = 'rgba(255,77,109,0.85)';
  context.lineWidth = 1;
  context.beginPath();
  context.moveTo(x, y - length / 2);
  context.lineTo(x, y + length / 2);
  context.moveTo(x - length / 2, y);
  context.lineTo(x + length / 2, y);
  context.stroke();
}
