import type { ChartSource } from '../../pattern/types.ts';
import { assign } from '../../shell/assign.ts';
import { boundsOf, cornersOf, mapPoint } from '../../shell/homography.ts';
import { type Picture, pictureSize, readableCanvas } from '../../shell/picture.ts';
import type { CheckBead } from '../check-beads.ts';
import { chartPicture } from '../session.ts';

const SIDE = 80;

let source: ChartSource | null = null;
let picture: Picture | null = null;
/** By column and row: the same picture may be read again with other columns. */
let cut = new Map<string, string>();
let drawing: CanvasRenderingContext2D | undefined;

/** The beads' own little pictures come from this chart. Those already cut stay as long as it is the same one. */
export function useChart(next: ChartSource | null, onReady: () => void): void {
  if (source && next && isSameChart(source, next)) return;
  source = next;
  picture = null;
  cut = new Map();
  if (!next) return;
  if (typeof next.img !== 'string') {
    picture = next.img;
    return;
  }
  void chartPicture(next.img).then((loaded) => {
    if (source !== next || !loaded) return;
    picture = loaded;
    onReady();
  });
}

const isSameChart = (one: ChartSource, other: ChartSource): boolean =>
  one.img === other.img &&
  one.firstX === other.firstX &&
  one.firstY === other.firstY &&
  one.cell === other.cell;

export const hasChart = (): boolean => source !== null;

export const chartSize = (): { width: number; height: number } | null => picture && pictureSize(picture);

/** The bead as it is printed on the chart; null while there is no picture of it. */
export function thumbnailOf({ x, y }: CheckBead): string | null {
  const place = `${x},${y}`;
  const known = cut.get(place);
  if (known || !source || !picture) return known ?? null;
  drawing ??= readableCanvas(SIDE, SIDE);
  if (!drawCells(drawing, tileOnChart(source, x, y))) return null;
  const thumbnail = drawing.canvas.toDataURL('image/jpeg', 0.85);
  cut.set(place, thumbnail);
  return thumbnail;
}

/** Cells that are shown to each side of a bead. */
const AROUND = 2;

/** Draws the bead, framed, among its neighbours on the chart; false while there is no picture of them. */
export function drawNeighbours(canvas: HTMLCanvasElement, { x, y }: CheckBead): boolean {
  const context = canvas.getContext('2d');
  if (!source || !picture || !context) return false;
  assign(canvas, { width: SIDE * (2 * AROUND + 1), height: SIDE * (2 * AROUND + 1) });
  drawCells(context, tileOnChart(source, x, y).translate(-AROUND * SIDE, -AROUND * SIDE));
  context.resetTransform();
  const frame = (lineWidth: number, strokeStyle: string) => {
    assign(context, { lineWidth, strokeStyle });
    context.strokeRect(AROUND * SIDE, AROUND * SIDE, SIDE, SIDE);
  };
  frame(18, '#FFFFFF');
  frame(8, getComputedStyle(canvas).color);
  return true;
}

/** Fills a canvas, which `onChart` maps to the chart, with what is printed there; false beyond the picture's edges. */
function drawCells(context: CanvasRenderingContext2D, onChart: DOMMatrix): boolean {
  if (!picture) return false;
  const { width: right, height: bottom } = context.canvas;
  const corners = cornersOf({ left: 0, top: 0, right, bottom });
  const part = boundsOf(corners.map((corner) => onChart.transformPoint(corner)));
  const { width, height } = pictureSize(picture);
  const left = Math.max(0, Math.floor(part.left));
  const top = Math.max(0, Math.floor(part.top));
  const cropW = Math.min(width, Math.ceil(part.right)) - left;
  const cropH = Math.min(height, Math.ceil(part.bottom)) - top;
  if (cropW < 2 || cropH < 2) return false;
  context.resetTransform();
  context.fillStyle = '#FFFFFF';
  context.fillRect(0, 0, right, bottom);
  context.setTransform(onChart.inverse());
  context.drawImage(picture, left, top, cropW, cropH, left, top, cropW, cropH);
  return true;
}

/** The map from a tile to its cell on the chart: a photograph may lie on its side, or lean, and is read upright. */
function tileOnChart({ places }: ChartSource, x: number, y: number): DOMMatrix {
  const [at, right, below] = [mapPoint(places, x, y), mapPoint(places, x + 1, y), mapPoint(places, x, y + 1)];
  const along = [right.x - at.x, right.y - at.y];
  const down = [below.x - at.x, below.y - at.y];
  return new DOMMatrix([...[...along, ...down].map((length) => length / SIDE), at.x, at.y]);
}
