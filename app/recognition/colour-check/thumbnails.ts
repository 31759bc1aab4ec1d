import type { ChartSource } from '../../pattern/types.ts';
import { mapPoint } from '../../shell/homography.ts';
import { loadPicture, type Picture, pictureSize, readableCanvas } from '../../shell/picture.ts';
import type { CheckBead } from './model.ts';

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
  void loadPicture(next.img).then((loaded) => {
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
  const { width, height } = pictureSize(picture);
  const side = Math.max(1, Math.round(source.cell));
  const { x: centreX, y: centreY } = mapPoint(source.places, x + 0.5, y + 0.5);
  const left = Math.max(0, Math.floor(centreX - side / 2));
  const top = Math.max(0, Math.floor(centreY - side / 2));
  const cropW = Math.min(width, Math.ceil(centreX + side / 2)) - left;
  const cropH = Math.min(height, Math.ceil(centreY + side / 2)) - top;
  if (cropW < 2 || cropH < 2) return null;
  drawing ??= readableCanvas(SIDE, SIDE);
  drawing.clearRect(0, 0, SIDE, SIDE);
  drawing.drawImage(picture, left, top, cropW, cropH, 0, 0, SIDE, SIDE);
  const thumbnail = drawing.canvas.toDataURL('image/jpeg', 0.85);
  cut.set(place, thumbnail);
  return thumbnail;
}
