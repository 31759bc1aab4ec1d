import type { Direction } from './lean.ts';
import type { PixelImage } from './types.ts';

/** How strong a picture's edges are along the axis that lines of a direction cut, summed over strips of its depth. */
export interface EdgeStrips {
  edges: Float32Array;
  /** Places along a strip. */
  length: number;
  strips: number;
}

/** Pixels summed into one strip: few enough that a line barely moves within them. */
export const STRIP = 4;
/** Strong edges, such as black print, count no more than this. */
const MAX_EDGE = 48;

/** The brightness of a picture, each pixel the mean of `factor` × `factor`. Green alone tells it well enough. */
export function shrunkGreen({ rgb, w, h }: PixelImage, factor: number): Grey {
  const small = { w: Math.floor(w / factor), h: Math.floor(h / factor) };
  const light = new Float32Array(small.w * small.h);
  for (let y = 0; y < small.h * factor; y++) {
    let from = y * w * 3 + 1;
    const row = Math.floor(y / factor) * small.w;
    for (let x = row; x < row + small.w; x++) {
      let sum = 0;
      for (let i = 0; i < factor; i++, from += 3) sum += rgb[from];
      light[x] += sum;
    }
  }
  for (let i = 0; i < light.length; i++) light[i] /= factor * factor;
  return { light, ...small };
}

export interface Grey {
  light: Float32Array;
  w: number;
  h: number;
}

export function edgeStrips({ light, w, h }: Grey, direction: Direction): EdgeStrips {
  const [length, depth, step, row] = direction === 'upright' ? [w, h, 1, w] : [h, w, w, 1];
  const strips = Math.floor(depth / STRIP);
  const edges = new Float32Array(strips * length);
  for (let line = 0; line < strips * STRIP; line++) {
    let pixel = line * row + step;
    const start = Math.floor(line / STRIP) * length;
    for (let to = start + 1; to < start + length - 1; to++, pixel += step) {
      edges[to] += Math.min(MAX_EDGE, Math.abs(light[pixel + step] - light[pixel - step]));
    }
  }
  return { edges, length, strips };
}
