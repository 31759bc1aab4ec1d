import type { Point } from '../../../shell/homography.ts';
import { type Picture, pictureSize } from '../../../shell/picture.ts';
import { type AlignView, blueAt, redAt } from './view.ts';

const RED = '#E5352B';
const BLUE = '#1769E0';
const INK = '#1B2B24';
/** Lines closer than this would hide the picture. */
const LEAST_GAP = 5;
const LENS = { radius: 58, zoom: 2.5, margin: 10 };

/** The chart with the window over it and its lattice all around; a lens shows what the finger covers. */
export function drawAlignment(
  context: CanvasRenderingContext2D,
  picture: Picture,
  view: AlignView,
  held: 'red' | 'blue' | null,
  ratio: number,
): void {
  context.setTransform(ratio, 0, 0, ratio, 0, 0);
  drawScene(context, picture, view);
  if (held) drawLens(context, picture, view, held === 'red' ? redAt(view) : blueAt(view));
}

function drawScene(
  context: CanvasRenderingContext2D,
  picture: Picture,
  view: AlignView,
  magnified = 1,
): void {
  const { canvas, left, top, zoom } = view;
  const { width, height } = pictureSize(picture);
  context.fillStyle = '#FFFFFF';
  context.fillRect(0, 0, canvas.width, canvas.height);
  // Enlarged, a chart's pixels shall stay sharp.
  context.imageSmoothingEnabled = zoom < 1;
  context.drawImage(picture, left, top, width * zoom, height * zoom);
  drawWindow(context, view, magnified);
  drawLattice(context, view, magnified);
  drawCross(context, redAt(view), RED, magnified);
  drawCross(context, blueAt(view), BLUE, magnified);
}

function drawWindow(context: CanvasRenderingContext2D, view: AlignView, magnified: number): void {
  const { x: left, y: top } = redAt(view);
  const { x: right, y: bottom } = blueAt(view);
  const cell = view.pitch * view.zoom;
  context.fillStyle = 'rgba(255, 255, 255, 0.22)';
  context.fillRect(left, top, right - left, bottom - top);
  context.strokeStyle = INK;
  context.globalAlpha = 0.7;
  context.lineWidth = 1 / magnified;
  context.beginPath();
  for (let column = 1; column < view.cols; column++) {
    context.moveTo(left + column * cell, top);
    context.lineTo(left + column * cell, bottom);
  }
  for (let row = 1; row < view.rows; row++) {
    context.moveTo(left, top + row * cell);
    context.lineTo(right, top + row * cell);
  }
  context.stroke();
  context.globalAlpha = 1;
  context.lineWidth = 2 / magnified;
  context.strokeRect(left, top, right - left, bottom - top);
}

/** Tells far from the window whether the pitch is right. */
function drawLattice(context: CanvasRenderingContext2D, view: AlignView, magnified: number): void {
  const { width, height } = view.canvas;
  const { x, y } = redAt(view);
  const cell = view.pitch * view.zoom;
  const step = cell < LEAST_GAP ? cell * Math.ceil(LEAST_GAP / cell) : cell;
  const first = (from: number) => ((from % step) + step) % step;
  context.strokeStyle = RED;
  context.globalAlpha = 0.28;
  context.lineWidth = 1 / magnified;
  context.beginPath();
  for (let at = first(x); at <= width; at += step) {
    context.moveTo(at, 0);
    context.lineTo(at, height);
  }
  for (let at = first(y); at <= height; at += step) {
    context.moveTo(0, at);
    context.lineTo(width, at);
  }
  context.stroke();
  context.globalAlpha = 1;
}

function drawCross(
  context: CanvasRenderingContext2D,
  { x, y }: Point,
  colour: string,
  magnified: number,
): void {
  const cross = new Path2D();
  const arm = 15 / magnified;
  const ring = 9 / magnified;
  cross.moveTo(x - arm, y);
  cross.lineTo(x + arm, y);
  cross.moveTo(x, y - arm);
  cross.lineTo(x, y + arm);
  cross.moveTo(x + ring, y);
  cross.arc(x, y, ring, 0, 2 * Math.PI);
  context.lineCap = 'round';
  context.strokeStyle = 'rgba(255, 255, 255, 0.8)';
  context.lineWidth = 8 / magnified;
  context.stroke(cross);
  context.strokeStyle = colour;
  context.lineWidth = 3 / magnified;
  context.stroke(cross);
  context.fillStyle = colour;
  context.beginPath();
  context.arc(x, y, 3 / magnified, 0, 2 * Math.PI);
  context.fill();
}

/** In the upper corner that is further from the finger. */
function drawLens(context: CanvasRenderingContext2D, picture: Picture, view: AlignView, at: Point): void {
  const { radius, zoom, margin } = LENS;
  const edge = radius + margin;
  const x = at.x > view.canvas.width / 2 ? edge : view.canvas.width - edge;
  context.save();
  context.beginPath();
  context.arc(x, edge, radius, 0, 2 * Math.PI);
  context.strokeStyle = '#FFFFFF';
  context.lineWidth = 8;
  context.stroke();
  context.strokeStyle = INK;
  context.lineWidth = 2;
  context.stroke();
  context.fillStyle = '#FFFFFF';
  context.fill();
  context.clip();
  context.translate(x - at.x * zoom, edge - at.y * zoom);
  context.scale(zoom, zoom);
  drawScene(context, picture, view, zoom);
  context.restore();
}
