import { clamp } from '../../../shell/clamp.ts';
import type { Point } from '../../../shell/homography.ts';

interface Size {
  width: number;
  height: number;
}

/**
 * A window of cells over a chart that can be shifted and zoomed. Places are in layout pixels of the canvas, unless
 * they are said to be in pixels of the picture.
 */
export interface AlignView {
  canvas: Size;
  /** Layout pixels a picture pixel, and the zoom at which all of the picture is seen. */
  zoom: number;
  fitZoom: number;
  /** The picture's top left corner. */
  left: number;
  top: number;
  /** The window's cells, and their side in pixels of the picture. */
  cols: number;
  rows: number;
  pitch: number;
  /** The window's top left corner, while the picture moves under it … */
  free: Point;
  /** … or where it is locked to the picture, in pixels of the picture. */
  locked: Point | null;
}

const FIRST_CELLS = 5;
const MOST_CELLS = 50;
const MOST_ZOOM = 5;

export function openingView(picture: Size, canvas: Size): AlignView {
  const fitZoom = Math.min(1, canvas.width / picture.width, canvas.height / picture.height);
  const isStrip = Math.max(picture.width / picture.height, picture.height / picture.width) > 2;
  const zoom = isStrip ? fitZoom : 1;
  const pitch = Math.max(8, Math.round(canvas.width * 0.08));
  const x = Math.max(0, Math.round((canvas.width - pitch * zoom * FIRST_CELLS) / 2));
  return {
    canvas,
    zoom,
    fitZoom,
    left: (canvas.width - picture.width * zoom) / 2,
    top: (canvas.height - picture.height * zoom) / 2,
    cols: FIRST_CELLS,
    rows: FIRST_CELLS,
    pitch,
    free: { x, y: Math.round(x * 0.75) },
    locked: null,
  };
}

/** The red crosshair: the window's top left corner. */
export function redAt({ locked, free, left, top, zoom }: AlignView): Point {
  return locked ? { x: left + locked.x * zoom, y: top + locked.y * zoom } : free;
}

/** The blue one: its bottom right corner. */
export function blueAt(view: AlignView): Point {
  const { x, y } = redAt(view);
  const cell = view.pitch * view.zoom;
  return { x: x + view.cols * cell, y: y + view.rows * cell };
}

/** Where the red crosshair lies on the picture, in its pixels. */
export function latticeCorner(view: AlignView): Point {
  const { x, y } = redAt(view);
  return { x: (x - view.left) / view.zoom, y: (y - view.top) / view.zoom };
}

/** Half a finger. */
const REACH = 24;

/** What a finger takes hold of. On a small window the corner that sets the size wins. */
export function heldAt(view: AlignView, { x, y }: Point): 'red' | 'blue' | 'picture' {
  const red = redAt(view);
  const blue = blueAt(view);
  const isNear = (cross: Point) => Math.hypot(x - cross.x, y - cross.y) <= REACH;
  if (isNear(blue)) return 'blue';
  const isInside = x >= red.x && x <= blue.x && y >= red.y && y <= blue.y;
  return !view.locked && (isNear(red) || isInside) ? 'red' : 'picture';
}

/** The window `right` and `down` of where it was at `start`. It stays in reach, yet never jumps there. */
export function moveWindow(view: AlignView, start: Point, right: number, down: number): void {
  const within = (from: number, by: number, most: number) =>
    clamp(from + by, Math.min(0, from), Math.max(0, from, most));
  const { canvas, pitch, cols, rows } = view;
  view.free = {
    x: within(start.x, right, canvas.width - pitch * cols),
    y: within(start.y, down, canvas.height - pitch * rows),
  };
}

export function setPitch(view: AlignView, pitch: number): void {
  view.pitch = Math.round(clamp(pitch, 2, 200) * 10) / 10;
}

/** The blue crosshair goes with the finger; cells stay square. */
export function pullBlue(view: AlignView, startPitch: number, right: number, down: number): void {
  setPitch(view, startPitch + (right + down) / view.zoom / (view.cols + view.rows));
}

export function setCells(view: AlignView, side: 'cols' | 'rows', count: number): void {
  view[side] = clamp(count, 2, MOST_CELLS);
}

/** Zooms by so much since `start`, with the picture held still at one place. */
export function zoomAbout(view: AlignView, start: Readonly<AlignView>, middle: Point, growth: number): void {
  view.zoom = clamp(start.zoom * growth, Math.min(0.3, start.fitZoom * 0.9), MOST_ZOOM);
  const change = view.zoom / start.zoom;
  view.left = middle.x - (middle.x - start.left) * change;
  view.top = middle.y - (middle.y - start.top) * change;
}

/** Fixes the window to the picture, or takes it off; either way it stays where it is. */
export function toggleLock(view: AlignView): void {
  const here = redAt(view);
  view.locked = view.locked ? null : latticeCorner(view);
  view.free = here;
}

/** The canvas has another size now: what was in its middle stays there. */
export function resize(view: AlignView, canvas: Size): void {
  const right = (canvas.width - view.canvas.width) / 2;
  const down = (canvas.height - view.canvas.height) / 2;
  view.canvas = canvas;
  view.left += right;
  view.top += down;
  view.free = { x: view.free.x + right, y: view.free.y + down };
}
