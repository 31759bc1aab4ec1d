import { _bdRender, boardCanvas } from './board.ts';
import {
  _bdActiveBounds,
  _bdBlocks,
  _bdGridAt,
  _bdVisibleBounds,
  type Area,
  boxArea,
  isInside,
  nearestCell,
  overlap,
} from './board-geometry.ts';
import { toggle } from './flow.ts';
import { _bd, type Cell } from './session.ts';

/** A finger that strays further or stays longer does not tap. */
const TAP_REACH = 10;
const TAP_MS = 600;

/** The present gesture, in layout pixels from the board's corner. */
const _ts = {
  fingers: 0,
  start: [0, 0] as Cell,
  last: [0, 0] as Cell,
  moved: false,
  /** By the event's own time: a busy phone hears of a short tap late. */
  startedAt: 0,
  /** Of two fingers. */
  distance: 0,
  middle: [0, 0] as Cell,
};

/** The fingers on the board; a thumb that rests on a bar beside it doesn't count. */
function points(event: TouchEvent): Cell[] {
  const { left, top } = boardCanvas().getBoundingClientRect();
  return [...event.targetTouches].map(({ clientX, clientY }) => [clientX - left, clientY - top]);
}

function touchStart(event: TouchEvent): void {
  const fingers = points(event);
  if (fingers.length > 1) {
    _ts.fingers = 2;
    holdPinch(fingers);
    _bd.box = null;
    return;
  }
  Object.assign(_ts, {
    fingers: 1,
    start: fingers[0],
    last: fingers[0],
    moved: false,
    startedAt: event.timeStamp,
  });
  const cell = _bd.mark.mode === 'box' && _bdGridAt(_bd, ...fingers[0]);
  _bd.box = cell ? { x0: cell[0], y0: cell[1], x1: cell[0], y1: cell[1] } : null;
}

function touchMove(event: TouchEvent): void {
  const fingers = points(event);
  if (_ts.fingers === 2 && fingers.length > 1) pinch(fingers);
  else if (_ts.fingers === 1 && fingers.length === 1) drag(fingers[0]);
}

function holdPinch([[ax, ay], [bx, by]]: Cell[]): void {
  _ts.distance = Math.hypot(bx - ax, by - ay);
  _ts.middle = [(ax + bx) / 2, (ay + by) / 2];
}

/** Zooms about the middle of the fingers, and follows it. */
function pinch(fingers: Cell[]): void {
  const { distance, middle } = _ts;
  holdPinch(fingers);
  if (!distance) return;
  const wanted = (_bd.scale * _ts.distance) / distance;
  const scale = Math.min(Math.max(wanted, 0.3 * _bd.fitScale), 16 * _bd.fitScale);
  const growth = scale / _bd.scale;
  const moved = (pan: number, to: number, from: number) => to - (to - pan) * growth + (to - from);
  _bd.panX = moved(_bd.panX, _ts.middle[0], middle[0]);
  _bd.panY = moved(_bd.panY, _ts.middle[1], middle[1]);
  _bd.scale = scale;
  _bdRender(true);
}

function drag([x, y]: Cell): void {
  if (Math.abs(x - _ts.start[0]) + Math.abs(y - _ts.start[1]) > TAP_REACH) _ts.moved = true;
  if (_bd.box) {
    [_bd.box.x1, _bd.box.y1] = nearestCell(_bd, x, y);
    _bdRender();
    return;
  }
  // Fingers tremble: the board would creep away under hundreds of taps.
  if (!_ts.moved || _bd.locked) return;
  _bd.panX += x - _ts.last[0];
  _bd.panY += y - _ts.last[1];
  _ts.last = [x, y];
  _bdRender();
}

function touchEnd(event: TouchEvent): void {
  const fingers = points(event);
  if (_ts.fingers === 2) _bdRender();
  if (fingers.length > 1) {
    holdPinch(fingers); // perhaps not the two that it was held by
  } else if (fingers.length === 1) {
    // The finger that is left of a pinch goes on moving the board, and taps nothing when it leaves.
    Object.assign(_ts, { fingers: 1, start: fingers[0], last: fingers[0], moved: true });
  } else {
    if (_ts.fingers === 1) {
      if (_bd.box) _bdCommitBox();
      else if (!_ts.moved && event.timeStamp - _ts.startedAt < TAP_MS) _bdTap(..._ts.start);
    }
    _ts.fingers = 0;
  }
}

/** The phone has taken the touch away, for a call or a gesture of its own. */
function touchCancel(): void {
  _ts.fingers = 0;
  _bd.box = null;
  _bdRender();
}

function _bdTap(sx: number, sy: number): void {
  const cell = _bdGridAt(_bd, sx, sy);
  if (_bd.mark.mode !== 'off') {
    if (cell) markCell(cell);
  } else if (_bd.block.on) {
    const position = cell ? _bdBlocks(_bd).order.findIndex((block) => isInside(block, ...cell)) : -1;
    _bd.block.active = position === _bd.block.active ? -1 : position;
  } else return;
  _bdRender();
}

function markCell([x, y]: Cell): void {
  if (_bd.mark.mode === 'single') toggle(_bd.mark.set, y * _bd.gw + x);
  const hex = _bd.hexGrid[y][x];
  if (_bd.mark.mode !== 'region' || !hex) return;
  const { clientWidth, clientHeight } = boardCanvas();
  const visible = _bdVisibleBounds(_bd, clientWidth, clientHeight);
  const block = _bdActiveBounds(_bd);
  markArea(block ? overlap(visible, block) : visible, hex);
}

function _bdCommitBox(): void {
  if (_bd.box) markArea(boxArea(_bd.box));
  _bd.box = null;
  _bdRender();
}

/** Ticks the cells of an area, all of them or those of one colour. */
function markArea({ x0, y0, x1, y1 }: Area, hex?: string): void {
  for (let y = y0; y < y1; y++) {
    for (let x = x0; x < x1; x++) {
      if (!hex || _bd.hexGrid[y][x] === hex) _bd.mark.set.add(y * _bd.gw + x);
    }
  }
}

export function _bdBindGestures(): void {
  const canvas = boardCanvas();
  const listen = (type: 'touchstart' | 'touchmove' | 'touchend', handle: (event: TouchEvent) => void) => {
    const listener = (event: TouchEvent) => {
      event.preventDefault();
      // While the source picture covers the board, nothing on it may change unseen.
      if (!_bd.compare) handle(event);
    };
    canvas.addEventListener(type, listener, { passive: false });
  };
  listen('touchstart', touchStart);
  listen('touchmove', touchMove);
  listen('touchend', touchEnd);
  canvas.addEventListener('touchcancel', touchCancel);
}
