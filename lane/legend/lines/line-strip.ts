import { luma601 } from '../../image/luma.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import { boxSize } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';

export const STRIP_WIDTH = 160;
export const STRIP_HEIGHT = 32;
/** A picture without print stays plain: its noise isn't stretched into strokes. */
const LEAST_CONTRAST = 24;

/**
 * A line of print as the line model knows it: grey, dark on bright, stretched to full contrast, as large as its strip
 * allows. The model learnt from strips cut exactly so.
 */
export function lineStrip(image: PixelImage, box: PixelBox): Uint8Array {
  const { w, h } = boxSize(box);
  const scale = Math.min(STRIP_HEIGHT / h, STRIP_WIDTH / w);
  const width = Math.max(1, Math.min(STRIP_WIDTH, Math.round(w * scale)));
  const height = Math.max(1, Math.min(STRIP_HEIGHT, Math.round(h * scale)));
  const grey = resized(lumaOf(image, box), w, h, width, height);
  const darkest = grey.reduce((least, value) => Math.min(least, value));
  const brightest = grey.reduce((most, value) => Math.max(most, value));
  const ground = upperMedian(grey);
  const reach = Math.max(LEAST_CONTRAST, brightest - darkest);
  const isLight = ground - darkest >= brightest - ground;
  const lightest = (255 * (reach - brightest + darkest)) / reach;
  const level = (value: number) =>
    Math.round((255 * (isLight ? value - darkest : brightest - value)) / reach + lightest);

  const strip = new Uint8Array(STRIP_WIDTH * STRIP_HEIGHT).fill(level(ground));
  const top = (STRIP_HEIGHT - height) >> 1;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) strip[(top + y) * STRIP_WIDTH + x] = level(grey[y * width + x]);
  }
  return strip;
}

/** What lies beyond the picture's edge looks like the edge. */
function lumaOf({ rgb, w: imageW, h: imageH }: PixelImage, box: PixelBox): Float32Array {
  const { w, h } = boxSize(box);
  const luma = new Float32Array(w * h);
  for (let y = 0; y < h; y++) {
    const row = Math.max(0, Math.min(imageH - 1, box.y0 + y)) * imageW;
    for (let x = 0; x < w; x++) {
      const from = (row + Math.max(0, Math.min(imageW - 1, box.x0 + x))) * 3;
      luma[y * w + x] = luma601(rgb[from], rgb[from + 1], rgb[from + 2]);
    }
  }
  return luma;
}

/** Smooth in both directions: each new pixel is the weighted mean of all that it covers. */
function resized(source: Float32Array, w: number, h: number, width: number, height: number): Float32Array {
  const across = resizedRows(source, w, h, width);
  return transposed(resizedRows(transposed(across, width, h), h, width, height), height, width);
}

function resizedRows(source: Float32Array, w: number, rows: number, width: number): Float32Array {
  const target = new Float32Array(width * rows);
  const step = w / width;
  const reach = Math.max(1, step);
  for (let x = 0; x < width; x++) {
    const centre = (x + 0.5) * step - 0.5;
    const from = Math.ceil(centre - reach);
    const to = Math.floor(centre + reach);
    let total = 0;
    for (let i = from; i <= to; i++) total += 1 - Math.abs(i - centre) / reach;
    for (let i = from; i <= to; i++) {
      const weight = (1 - Math.abs(i - centre) / reach) / total;
      const column = Math.max(0, Math.min(w - 1, i));
      for (let y = 0; y < rows; y++) target[y * width + x] += weight * source[y * w + column];
    }
  }
  return target;
}

function transposed(source: Float32Array, w: number, h: number): Float32Array {
  const target = new Float32Array(w * h);
  for (let y = 0; y < h; y++) for (let x = 0; x < w; x++) target[x * h + y] = source[y * w + x];
  return target;
}
