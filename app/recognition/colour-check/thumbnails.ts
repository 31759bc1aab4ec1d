import type { ChartSource } from '../../pattern/types.ts';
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
  const onChart = tileOnChart(source, x, y);
  const tile = cornersOf({ left: 0, top: 0, right: SIDE, bottom: SIDE });
  const cell = boundsOf(tile.map((corner) => onChart.transformPoint(corner)));
  const { width, height } = pictureSize(picture);
  const left = Math.max(0, Math.floor(cell.left));
  const top = Math.max(0, Math.floor(cell.top));
  const cropW = Math.min(width, Math.ceil(cell.right)) - left;
  const cropH = Math.min(height, Math.ceil(cell.bottom)) - top;
  if (cropW < 2 || cropH < 2) return null;
  drawing ??= readableCanvas(SIDE, SIDE);
  drawing.resetTransform();
  drawing.fillStyle = '#FFFFFF';
  drawing.fillRect(0, 0, SIDE, SIDE);
  drawing.setTransform(onChart.inverse());
  drawing.drawImage(picture, left, top, cropW, cropH, left, top, cropW, cropH);
  const thumbnail = drawing.canvas.toDataURL('image/jpeg', 0.85);
  cut.set(place, thumbnail);
  return thumbnail;
}

/** The map from a tile to its cell on the chart: a photograph may lie on its side, or lean, and is read upright. */
function tileOnChart({ places }: ChartSource, x: number, y: number): DOMMatrix {
  const [at, right, below] = [mapPoint(places, x, y), mapPoint(places, x + 1, y), mapPoint(places, x, y + 1)];
  const along = [right.x - at.x, right.y - at.y];
  const down = [below.x - at.x, below.y - at.y];
  return new DOMMatrix([...[...along, ...down].map((length) => length / SIDE), at.x, at.y]);
}
