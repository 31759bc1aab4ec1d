import type { Cell } from '../pattern/types.ts';
import { editor } from './state.ts';

/** The cell under a point of the screen; `canvas` shows the whole pattern, in the middle of its box and at any size. */
function getGridCellFromEvent(canvas: HTMLCanvasElement, { clientX, clientY }: PointerEvent): Cell | null {
  const { cols, rows } = editor.currentPixelData ?? { cols: 0, rows: 0 };
  const box = canvas.getBoundingClientRect();
  const scale = Math.min(box.width / canvas.width, box.height / canvas.height);
  const cellAt = (offset: number, canvasSide: number, cells: number) =>
    Math.floor((offset / (canvasSide * scale) + 0.5) * cells);
  const x = cellAt(clientX - box.left - box.width / 2, canvas.width, cols);
  const y = cellAt(clientY - box.top - box.height / 2, canvas.height, rows);
  return x >= 0 && x < cols && y >= 0 && y < rows ? [x, y] : null;
}

/** Someone who takes the finger's way over the current pattern. */
interface StrokeTaker {
  /** Whether touches are strokes now; otherwise they scroll the page as usual. */
  isOn(): boolean;
  begin(): void;
  /** The cells passed over since the last call, without gaps. */
  pass(cells: Cell[]): void;
  end(): void;
  /** A second finger has come: the stroke was the beginning of a pinch. */
  cancel(): void;
}

/** The fingers of a pinch come down within this time. A hand that touches the screen later ends a stroke, and takes back nothing. */
const PINCH_MS = 300;

/** Follows the mouse or the first finger from its press on `canvas` to its release, wherever that is. */
export function followStrokes(canvas: HTMLCanvasElement, taker: StrokeTaker): void {
  let pointer: number | null = null;
  let last: Cell | null = null;
  let startedAt = 0;

  const moveTo = (event: PointerEvent) => {
    const cell = getGridCellFromEvent(canvas, event);
    if (cell && !(last && isSame(cell, last))) taker.pass(last ? cellsBetween(last, cell) : [cell]);
    last = cell;
  };
  const end = () => {
    if (pointer === null) return;
    pointer = null;
    last = null;
    taker.end();
  };

  canvas.addEventListener('touchstart', (event) => taker.isOn() && event.preventDefault(), {
    passive: false,
  });
  // Anywhere on the screen: beside a small picture too.
  canvas.ownerDocument.addEventListener(
    'pointerdown',
    ({ timeStamp }) => {
      if (pointer === null) return;
      end();
      if (timeStamp - startedAt < PINCH_MS) taker.cancel();
    },
    { capture: true },
  );
  canvas.addEventListener('pointerdown', (event) => {
    if (!event.isPrimary || event.button !== 0 || !taker.isOn()) return;
    pointer = event.pointerId;
    startedAt = event.timeStamp;
    canvas.setPointerCapture(pointer);
    taker.begin();
    moveTo(event);
  });
  canvas.addEventListener('pointermove', (event) => {
    if (event.pointerId === pointer) moveTo(event);
  });
  canvas.addEventListener('pointerup', end);
  canvas.addEventListener('pointercancel', end);
}

const isSame = (one: Cell, other: Cell): boolean => one[0] === other[0] && one[1] === other[1];

/** The cells on the straight way from one cell to another, the first left out: a quick finger skips many. */
function cellsBetween([fromX, fromY]: Cell, [toX, toY]: Cell): Cell[] {
  const steps = Math.max(Math.abs(toX - fromX), Math.abs(toY - fromY));
  return Array.from({ length: steps }, (_, step) => [
    Math.round(fromX + ((toX - fromX) * (step + 1)) / steps),
    Math.round(fromY + ((toY - fromY) * (step + 1)) / steps),
  ]);
}
