import type { Area } from './board-geometry.ts';

type Context = CanvasRenderingContext2D;

export function drawingCanvas(width: number, height: number): Context {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  return canvas.getContext('2d') as Context;
}

/**
 * Small square pictures that are drawn very often: each is painted once into a shared sheet.
 * All that a frame needs is painted before its first is drawn, because the sheet is copied each time that it has changed.
 */
export class SpriteSheet {
  private style = '';
  private side = 1;
  private slots = new Map<string, number>();
  private columns = 1;
  private pattern: CanvasPattern | null = null;

  /** `style` names everything but the key that decides how a sprite looks. */
  prepare(
    style: string,
    side: number,
    keys: ReadonlySet<string>,
    paint: (context: Context, key: string, side: number) => void,
  ): void {
    const sameStyle = style === this.style && side === this.side;
    if (sameStyle && [...keys].every((key) => this.slots.has(key))) return;
    const all = new Set([...(sameStyle ? this.slots.keys() : []), ...keys]);
    this.style = style;
    this.side = side;
    this.slots = new Map([...all].map((key, slot) => [key, slot]));
    this.columns = Math.ceil(Math.sqrt(all.size)) || 1;
    const sheet = drawingCanvas(this.columns * side, Math.ceil(all.size / this.columns) * side || 1);
    for (const [key, slot] of this.slots) {
      sheet.save();
      sheet.translate((slot % this.columns) * side, Math.floor(slot / this.columns) * side);
      paint(sheet, key, side);
      sheet.restore();
    }
    this.pattern = sheet.createPattern(sheet.canvas, 'repeat');
  }

  /**
   * Draws at whole pixels of the target, or the sprite would blur. It is filled with the sheet as a pattern: Safari takes
   * seconds to draw a canvas thousands of times.
   */
  draw(target: Context, key: string, x: number, y: number): void {
    const slot = this.slots.get(key);
    if (slot === undefined || !this.pattern) return;
    const { side, columns } = this;
    const [left, top] = [(slot % columns) * side, Math.floor(slot / columns) * side];
    target.fillStyle = this.pattern;
    target.setTransform(1, 0, 0, 1, x - left, y - top);
    target.fillRect(left, top, side, side);
    target.setTransform(1, 0, 0, 1, 0, 0);
  }
}

/**
 * A picture as large as the surface that moves along with the board: only what comes into view is painted.
 * Its area is in device pixels of the surface.
 */
export class MovingLayer {
  private look: unknown[] = [];
  private place = [0, 0];
  private shown: Context | null = null;
  private spare: Context | null = null;

  /**
   * `look` holds everything but the place that decides how the layer looks; null while every frame differs, to draw
   * without a copy.
   */
  draw(
    target: Context,
    look: unknown[] | null,
    place: [left: number, top: number],
    paint: (context: Context, area: Area) => void,
  ): void {
    const { width, height } = target.canvas;
    const whole = { x0: 0, y0: 0, x1: width, y1: height };
    if (!look) {
      paint(target, whole);
      return;
    }
    const [dx, dy] = [place[0] - this.place[0], place[1] - this.place[1]];
    const fits = this.shown?.canvas.width === width && this.shown.canvas.height === height;
    const moves = fits && look.every((value, at) => value === this.look[at]);
    if (!fits || !this.shown || !this.spare) {
      this.shown = drawingCanvas(width, height);
      this.spare = drawingCanvas(width, height);
    }
    if (!moves) paintArea(this.shown, whole, paint);
    else if (dx || dy) {
      const [next, last] = [this.spare, this.shown];
      next.globalCompositeOperation = 'copy';
      next.drawImage(last.canvas, dx, dy);
      next.globalCompositeOperation = 'source-over';
      [this.shown, this.spare] = [next, last];
      const [x0, x1] = dx > 0 ? [0, dx] : [width + dx, width];
      const [y0, y1] = dy > 0 ? [0, dy] : [height + dy, height];
      if (dx) paintArea(next, { x0, y0: 0, x1, y1: height }, paint);
      if (dy) paintArea(next, { x0: 0, y0, x1: width, y1 }, paint);
    }
    this.look = look;
    this.place = place;
    target.drawImage(this.shown.canvas, 0, 0);
  }
}

function paintArea(context: Context, area: Area, paint: (context: Context, area: Area) => void): void {
  const { x0, y0, x1, y1 } = area;
  context.save();
  context.beginPath();
  context.rect(x0, y0, x1 - x0, y1 - y0);
  context.clip();
  context.clearRect(x0, y0, x1 - x0, y1 - y0);
  paint(context, area);
  context.restore();
}
