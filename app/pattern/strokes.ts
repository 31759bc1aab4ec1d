export interface Cell {
  x: number;
  y: number;
}

/** Someone who takes the finger's way over a grid of cells. */
export interface StrokeTaker {
  /** Whether touches are strokes now; otherwise they scroll the page as usual. */
  isOn(): boolean;
  cellAt(point: { clientX: number; clientY: number }): Cell | null;
  begin(): void;
  /** The cells passed over since the last call, without gaps. */
  pass(cells: Cell[]): void;
  end(): void;
}

/** Follows the mouse or the first finger from its press on `surface` to its release, wherever that is. */
export function followStrokes(surface: HTMLElement, taker: StrokeTaker): void {
  let pointer: number | null = null;
  let last: Cell | null = null;

  const moveTo = (event: PointerEvent) => {
    const cell = taker.cellAt(event);
    if (cell && !(last && isSame(cell, last))) taker.pass(last ? cellsBetween(last, cell) : [cell]);
    last = cell;
  };
  const end = () => {
    if (pointer === null) return;
    pointer = null;
    last = null;
    taker.end();
  };

  surface.addEventListener('touchstart', (event) => taker.isOn() && event.preventDefault(), {
    passive: false,
  });
  surface.addEventListener('pointerdown', (event) => {
    end(); // a second finger means a pinch
    if (!event.isPrimary || event.button !== 0 || !taker.isOn()) return;
    pointer = event.pointerId;
    surface.setPointerCapture(pointer);
    taker.begin();
    moveTo(event);
  });
  surface.addEventListener('pointermove', (event) => {
    if (event.pointerId === pointer) moveTo(event);
  });
  surface.addEventListener('pointerup', end);
  surface.addEventListener('pointercancel', end);
}

const isSame = (one: Cell, other: Cell): boolean => one.x === other.x && one.y === other.y;

/** The cells on the straight way from one cell to another, the first left out: a quick finger skips many. */
export function cellsBetween(from: Cell, to: Cell): Cell[] {
  const steps = Math.max(Math.abs(to.x - from.x), Math.abs(to.y - from.y));
  return Array.from({ length: steps }, (_, step) => ({
    x: Math.round(from.x + ((to.x - from.x) * (step + 1)) / steps),
    y: Math.round(from.y + ((to.y - from.y) * (step + 1)) / steps),
  }));
}
