import { type Corners, cornersOf, type Homography, solveHomography } from '../../shell/homography.ts';
import { readableCanvas } from '../../shell/picture.ts';
import { mapCorners } from './corners.ts';

/** The map that brings a picture of this size onto the corners. */
export function warpOnto(width: number, height: number, corners: Corners): Homography | null {
  return solveHomography(cornersOf({ left: 0, top: 0, right: width, bottom: height }), corners);
}

/** The same as a style, for an element whose transform starts from its own top left corner. */
export function warpStyle([a, b, c, d, e, f, g, h]: Homography): string {
  return `matrix3d(${[a, d, 0, g, b, e, 0, h, 0, 0, 1, 0, c, f, 0, 1].join()})`;
}

/** The canvas as the window shows it on its corners, cut to the box around them, and as large as the flat picture. */
export function warpForFrame(canvas: HTMLCanvasElement, corners: Corners): HTMLCanvasElement {
  const left = Math.min(...corners.map(({ x }) => x));
  const top = Math.min(...corners.map(({ y }) => y));
  const longest = Math.max(...corners.flatMap(({ x, y }) => [x - left, y - top]));
  const scale = Math.max(canvas.width, canvas.height) / longest;
  const onFrame = mapCorners(corners, ({ x, y }) => ({ x: (x - left) * scale, y: (y - top) * scale }));
  const width = Math.round(Math.max(...onFrame.map(({ x }) => x)));
  const height = Math.round(Math.max(...onFrame.map(({ y }) => y)));
  return applyWarpToCanvas(canvas, width, height, onFrame);
}

/** The canvas's picture drawn onto the corners, which are given in pixels of the new canvas. */
function applyWarpToCanvas(
  source: HTMLCanvasElement,
  width: number,
  height: number,
  corners: Corners,
): HTMLCanvasElement {
  const target = readableCanvas(width, height);
  const box = cornersOf({ left: 0, top: 0, right: source.width, bottom: source.height });
  const back = solveHomography(corners, box);
  const picture = source.getContext('2d')?.getImageData(0, 0, source.width, source.height);
  if (back && picture) target.putImageData(resample(picture, width, height, back), 0, 0);
  else target.drawImage(source, 0, 0);
  return target.canvas;
}

/** Halves are rounded up, also those that the map misses by a hair. */
const HALF = 0.5 + 1e-7;

/** Fills a picture of the given size with the nearest pixels of another; `back` leads there. What lies outside stays empty. */
function resample(source: ImageData, width: number, height: number, back: Homography): ImageData {
  const target = new ImageData(width, height);
  const from = new Uint32Array(source.data.buffer);
  const to = new Uint32Array(target.data.buffer);
  const [a, b, c, d, e, f, g, h] = back;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const w = g * x + h * y + 1;
      const sourceX = Math.floor((a * x + b * y + c) / w + HALF);
      const sourceY = Math.floor((d * x + e * y + f) / w + HALF);
      if (sourceX < 0 || sourceX >= source.width || sourceY < 0 || sourceY >= source.height) continue;
      to[y * width + x] = from[sourceY * source.width + sourceX];
    }
  }
  return target;
}
