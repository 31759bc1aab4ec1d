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

  draw(surface: Surface, bd: BeadingGuide, settings: BoardSettings, zooming: boolean): void {
    const { context, width, height, ratio } = surface;
    const visible = visibleBounds(bd, width, height);
    const written = whatIsWritten(bd, isCrowded(surface, bd, zooming));
    this.beads.draw(surface, bd, settings.hlStroke, written, zooming);

    context.setTransform(ratio, 0, 0, ratio, 0, 0);
    if (bd.block.on) drawBlocks(context, bd);
    if (bd.guide.on) drawGuideLines(context, bd);
    this.drawMarks(surface, bd, visible);
    if (bd.box) drawBox(context, bd, bd.box);
    if (written.lit) this.labels.draw(surface, bd, written, zooming);
    drawRulers(surface, bd);
    if (settings.centerCross) drawCross(surface, bd.scale);
  }

  private drawMarks(surface: Surface, bd: BeadingGuide, visible: Area): void {
    const { context, ratio } = surface;
    const { side, left, top } = cellRaster(bd, ratio);
    const marked = (x: number, y: number) => bd.mark.set.has(y * bd.cols + x);
    const withTick = bd.scale >= TICKS_FROM;
    context.setTransform(1, 0, 0, 1, 0, 0);
    if (withTick) this.ticks.prepare('', side, new Set(['tick']), paintTick);
    context.fillStyle = `rgba(${DONE},0.55)`;
    for (let y = visible.y0; y < visible.y1; y++) {
      for (let x = visible.x0; x < visible.x1; x++) {
        if (!marked(x, y)) continue;
        const from = x;
        while (x + 1 < visible.x1 && marked(x + 1, y)) x++;
        const [sx, sy] = [left(bd.ox + from), top(bd.oy + y)];
        context.fillRect(sx, sy, left(bd.ox + x + 1) - sx, top(bd.oy + y + 1) - sy);
        for (let at = from; withTick && at <= x; at++) {
          this.ticks.draw(context, 'tick', left(bd.ox + at), sy);
        }
      }
    }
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
  const scale = Math.min(width / size.width, height / size.height);
  const [w, h] = [size.width * scale, size.height * scale];
  clearSurface(surface);
  // A saved pattern has one pixel a bead.
  context.imageSmoothingEnabled = scale < 1;
  context.drawImage(picture, (width - w) / 2, (height - h) / 2, w, h);
}

function drawBlocks(context: Context, bd: BeadingGuide): void {
  const { active, done } = bd.block;
  const { scale: cp } = bd;
  context.textAlign = 'left';
  context.textBaseline = 'top';
  context.font = `700 ${clamp(2 * cp, 10, 18)}px sans-serif`;
  context.lineJoin = 'round';
  blocksOf(bd).order.forEach(({ x0, y0, x1, y1 }, position) => {
    const [x, y] = [(bd.ox + x0) * cp + bd.panX, (bd.oy + y0) * cp + bd.panY];
    const [w, h] = [(x1 - x0) * cp, (y1 - y0) * cp];
    const picked = position === active;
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
    if (cp <= 2) return;
    const number = String(position + 1);
    context.strokeStyle = 'rgba(23,23,26,0.4)';
    context.lineWidth = 3;
    context.strokeText(number, x + 3, y + 3);
    context.fillStyle = picked ? PICKED : 'rgba(255,255,255,0.85)';
    context.fillText(number, x + 3, y + 3);
  });
}

/** What kind of line lies on a boundary between cells. */
function guideLine(boundary: number, { solid, dash }: BeadingGuide['guide']): 'solid' | 'dashed' | null {
  if (boundary % solid === 0) return 'solid';
  return boundary % dash === 0 ? 'dashed' : null;
}

function drawGuideLines(context: Context, bd: BeadingGuide): void {
  const { scale: cp, guide } = bd;
  const x = (column: number) => (bd.ox + column) * cp + bd.panX;
  const y = (row: number) => (bd.oy + row) * cp + bd.panY;
  context.strokeStyle = guide.color;
  const line = (boundary: number, fromX: number, fromY: number, toX: number, toY: number) => {
    const kind = guideLine(boundary, guide);
    if (!kind) return;
    context.lineWidth = kind === 'solid' ? guide.width : 0.6 * guide.width;
    context.setLineDash(kind === 'solid' ? [] : [Math.max(2, 0.35 * cp), Math.max(2, 0.25 * cp)]);
    context.beginPath();
    context.moveTo(fromX, fromY);
    context.lineTo(toX, toY);
    context.stroke();
  };
  for (let i = 0; i <= bd.cols; i++) line(i - guide.offX, x(i), y(0), x(i), y(bd.rows));
  for (let i = 0; i <= bd.rows; i++) line(i - guide.offY, x(0), y(i), x(bd.cols), y(i));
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

function drawBox(context: Context, bd: BeadingGuide, box: DraggedBox): void {
  const { x0, y0, x1, y1 } = boxArea(box);
  const { scale: cp } = bd;
  context.strokeStyle = '#2563eb';
  context.lineWidth = 2;
  context.setLineDash([6, 4]);
  context.strokeRect(
    (bd.ox + x0) * cp + bd.panX,
    (bd.oy + y0) * cp + bd.panY,
    (x1 - x0) * cp,
    (y1 - y0) * cp,
  );
  context.setLineDash([]);
}

type Bar = [x: number, y: number, width: number, height: number];

/** The pegs' numbers along all four sides. A side that has left the screen leaves its ruler at the screen's edge. */
function drawRulers({ context, width, height }: Surface, bd: BeadingGuide): void {
  const { scale: cp, board, panX, panY } = bd;
  context.font = '10px ui-monospace, Menlo, monospace';
  context.textAlign = 'center';
  context.textBaseline = 'middle';

  const placeOf = (before: boolean, pan: number, length: number) =>
    clamp(before ? PAD * cp + pan - RULER : (PAD + board) * cp + pan, 0, length - RULER);
  const ruler = (across: boolean, before: boolean) => {
    const [pan, length, crossPan, depth] = across ? [panX, width, panY, height] : [panY, height, panX, width];
    const [from, to] = [Math.max(0, PAD * cp + pan), Math.min(length, (PAD + board) * cp + pan)];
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
    const step = rulerStep(cp, across ? 28 : 20);
    const first = Math.max(1, Math.floor(-pan / cp - PAD) + 1);
    const last = Math.min(board, Math.ceil((length - pan) / cp - PAD));
    for (let peg = Math.ceil(first / step) * step; peg <= last; peg += step) {
      const place = (PAD + peg - 0.5) * cp + pan;
      if (place <= least || place >= most) continue;
      if (across) context.fillText(String(peg), place, at + RULER / 2);
      else writeTurned(context, String(peg), at + RULER / 2, place, before ? -1 : 1);
    }
  };
  for (const before of [true, false]) for (const across of [true, false]) ruler(across, before);
}

function writeTurned(context: Context, text: string, x: number, y: number, quarterTurns: number): void {
  context.save();
  context.translate(x, y);
  context.rotate((quarterTurns * Math.PI) / 2);
  context.fillText(text, 0, 0);
  context.restore();
}

function drawCross({ context, width, height }: Surface, scale: number): void {
  const length = Math.max(20, 5 * scale);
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
