type Context = CanvasRenderingContext2D;

export function drawingCanvas(width: number, height: number): Context {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  return canvas.getContext('2d') as Context;
}

/**
 * Small square pictures that are drawn very often: each is painted once into a shared sheet.
 * All that a frame needs is painted before its first is drawn, because browsers copy a sheet that changes in between.
 */
export class SpriteSheet {
  private style = '';
  private side = 1;
  private readonly slots = new Map<string, number>();
  private columns = 1;
  private sheet: Context | null = null;

  /** `style` names everything but the key that decides how a sprite looks. */
  prepare(
    style: string,
    side: number,
    keys: ReadonlySet<string>,
    paint: (context: Context, key: string, side: number) => void,
  ): void {
    if (style === this.style && side === this.side && [...keys].every((key) => this.slots.has(key))) return;
    this.style = style;
    this.side = side;
    this.slots.clear();
    this.columns = Math.ceil(Math.sqrt(keys.size)) || 1;
    this.sheet = drawingCanvas(this.columns * side, Math.ceil(keys.size / this.columns) * side || 1);
    for (const key of keys) {
      const slot = this.slots.size;
      this.slots.set(key, slot);
      this.sheet.save();
      this.sheet.translate((slot % this.columns) * side, Math.floor(slot / this.columns) * side);
      paint(this.sheet, key, side);
      this.sheet.restore();
    }
  }

  /** Draws at whole pixels, or the sprite would blur. */
  draw(target: Context, key: string, x: number, y: number): void {
    const slot = this.slots.get(key);
    if (slot === undefined || !this.sheet) return;
    const { side, columns } = this;
    const [left, top] = [(slot % columns) * side, Math.floor(slot / columns) * side];
    target.drawImage(this.sheet.canvas, left, top, side, side, x, y, side, side);
  }
}
