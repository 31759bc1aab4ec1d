import type { Cell } from '../pattern/types.ts';
import { assign } from '../shell/assign.ts';
import { clamp } from '../shell/clamp.ts';
import type { Point } from '../shell/homography.ts';
import { boardCanvas, renderBoard } from './board.ts';
import {
  type Area,
  activeBounds,
  blocksOf,
  boxArea,
  cellUnder,
  isInside,
  nearestCell,
  overlap,
  visibleBounds,
} from './board-geometry.ts';
import { toggle } from './flow.ts';
import { keepTicks } from './save.ts';
import { guideState } from './session.ts';

/** A finger that strays further or stays longer does not tap. */
const TAP_REACH = 10;
const TAP_MS = 600;

/** The present gesture, in layout pixels from the board's corner. */
const touch = {
  fingers: 0,
  start: { x: 0, y: 0 },
  last: { x: 0, y: 0 },
  moved: false,
  /** By the event's own time: a busy phone hears of a short tap late. */
  startedAt: 0,
  /** Of two fingers. */
  distance: 0,
  middle: { x: 0, y: 0 },
};

/** The fingers on the board; a thumb that rests on a bar beside it doesn't count. */
function points(event: TouchEvent): Point[] {
  const { left, top } = boardCanvas().getBoundingClientRect();
  return [...event.targetTouches].map(({ clientX, clientY }) => ({ x: clientX - left, y: clientY - top }));
}

function touchStart(event: TouchEvent): void {
  const fingers = points(event);
  if (fingers.length > 1) {
    touch.fingers = 2;
    holdPinch(fingers);
    guideState.box = null;
    return;
  }
  assign(touch, {
    fingers: 1,
    start: fingers[0],
    last: fingers[0],
    moved: false,
    startedAt: event.timeStamp,
  });
  const cell = guideState.mark.mode === 'box' && cellUnder(guideState, fingers[0]);
  guideState.box = cell ? { x0: cell[0], y0: cell[1], x1: cell[0], y1: cell[1] } : null;
}

function touchMove(event: TouchEvent): void {
  const fingers = points(event);
  if (touch.fingers === 2 && fingers.length > 1) pinch(fingers);
  else if (touch.fingers === 1 && fingers.length === 1) drag(fingers[0]);
}

function holdPinch([one, other]: Point[]): void {
  touch.distance = Math.hypot(other.x - one.x, other.y - one.y);
  touch.middle = { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 };
}

/** Zooms about the middle of the fingers, and follows it. */
function pinch(fingers: Point[]): void {
  const { distance, middle } = touch;
  holdPinch(fingers);
  if (!distance) return;
  const wanted = (guideState.scale * touch.distance) / distance;
  const scale = clamp(wanted, 0.3 * guideState.fitScale, 16 * guideState.fitScale);
  const growth = scale / guideState.scale;
  const moved = (pan: number, to: number, from: number) => to - (to - pan) * growth + (to - from);
  guideState.panX = moved(guideState.panX, touch.middle.x, middle.x);
  guideState.panY = moved(guideState.panY, touch.middle.y, middle.y);
  guideState.scale = scale;
  renderBoard(true);
}

function drag(finger: Point): void {
  if (Math.abs(finger.x - touch.start.x) + Math.abs(finger.y - touch.start.y) > TAP_REACH) touch.moved = true;
  if (guideState.box) {
    [guideState.box.x1, guideState.box.y1] = nearestCell(guideState, finger);
    renderBoard();
    return;
  }
  // Fingers tremble: the board would creep away under hundreds of taps.
  if (!touch.moved || guideState.locked) return;
  guideState.panX += finger.x - touch.last.x;
  guideState.panY += finger.y - touch.last.y;
  touch.last = finger;
  renderBoard();
}

function touchEnd(event: TouchEvent): void {
  const fingers = points(event);
  if (touch.fingers === 2) renderBoard();
  if (fingers.length > 1) {
    holdPinch(fingers); // perhaps not the two that it was held by
  } else if (fingers.length === 1) {
    // The finger that is left of a pinch goes on moving the board, and taps nothing when it leaves.
    assign(touch, { fingers: 1, start: fingers[0], last: fingers[0], moved: true });
  } else {
    if (touch.fingers === 1) {
      if (guideState.box) commitBox();
      else if (!touch.moved && event.timeStamp - touch.startedAt < TAP_MS) tapBoard(touch.start);
    }
    touch.fingers = 0;
  }
}

/** The phone has taken the touch away, for a call or a gesture of its own. */
function touchCancel(): void {
  touch.fingers = 0;
  guideState.box = null;
  renderBoard();
}

function tapBoard(finger: Point): void {
  const cell = cellUnder(guideState, finger);
  if (guideState.mark.mode !== 'off') {
    if (cell) markCell(cell);
    keepTicks();
  } else if (guideState.block.on) {
    const position = cell ? blocksOf(guideState).order.findIndex((block) => isInside(block, ...cell)) : -1;
    guideState.block.active = position === guideState.block.active ? -1 : position;
  } else return;
  renderBoard();
}

function markCell([x, y]: Cell): void {
  if (guideState.mark.mode === 'single') toggle(guideState.mark.set, y * guideState.cols + x);
  const hex = guideState.hexGrid[y][x];
  if (guideState.mark.mode !== 'region' || !hex) return;
  const { clientWidth, clientHeight } = boardCanvas();
  const visible = visibleBounds(guideState, clientWidth, clientHeight);
  const block = activeBounds(guideState);
  markArea(block ? overlap(visible, block) : visible, hex);
}

function commitBox(): void {
  if (guideState.box) markArea(boxArea(guideState.box));
  keepTicks();
  guideState.box = null;
  renderBoard();
}

/** Ticks the cells of an area, all of them or those of one colour. */
function markArea({ x0, y0, x1, y1 }: Area, hex?: string): void {
  for (let y = y0; y < y1; y++) {
    for (let x = x0; x < x1; x++) {
      if (!hex || guideState.hexGrid[y][x] === hex) guideState.mark.set.add(y * guideState.cols + x);
    }
  }
}

export function bindGestures(): void {
  const canvas = boardCanvas();
  const listen = (type: 'touchstart' | 'touchmove' | 'touchend', handle: (event: TouchEvent) => void) => {
    const listener = (event: TouchEvent) => {
      event.preventDefault();
      // While the source picture covers the board, nothing on it may change unseen.
      if (!guideState.compare) handle(event);
    };
    canvas.addEventListener(type, listener, { passive: false });
  };
  listen('touchstart', touchStart);
  listen('touchmove', touchMove);
  listen('touchend', touchEnd);
  canvas.addEventListener('touchcancel', touchCancel);
}
