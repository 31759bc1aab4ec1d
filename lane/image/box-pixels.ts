import type { Rgb } from '../colour/lab.ts';
import type { PixelBox } from './pixel-box.ts';
import type { PixelImage } from './types.ts';

/**
 * The places of a box's pixels, row by row, without those beyond the picture's edge; with a larger step, of every so many
 * across and down.
 */
export function pixelsIn({ w, h }: Pick<PixelImage, 'w' | 'h'>, box: PixelBox, step = 1): Int32Array {
  const [x0, y0] = [Math.max(0, box.x0), Math.max(0, box.y0)];
  const columns = Math.max(0, Math.ceil((Math.min(w - 1, box.x1) - x0 + 1) / step));
  const rows = Math.max(0, Math.ceil((Math.min(h - 1, box.y1) - y0 + 1) / step));
  const pixels = new Int32Array(columns * rows);
  for (let y = y0, to = 0; to < pixels.length; y += step) {
    for (let column = 0; column < columns; column++) pixels[to++] = y * w + x0 + column * step;
  }
  return pixels;
}

/** The colour that most pixels have, to sixteen levels a channel; the darkest on ties. */
export function commonestColour(rgb: Uint8Array, pixels: Int32Array): Rgb {
  const counts = new Uint32Array(4096);
  for (const pixel of pixels) {
    counts[((rgb[3 * pixel] >> 4) << 8) | ((rgb[3 * pixel + 1] >> 4) << 4) | (rgb[3 * pixel + 2] >> 4)]++;
  }
  const key = counts.indexOf(counts.reduce((most, count) => Math.max(most, count)));
  return [17 * (key >> 8), 17 * ((key >> 4) & 15), 17 * (key & 15)];
}

/** The middle level of each channel, of two middle ones the larger: print on a block doesn't move it. */
export function medianColour({ rgb }: Pick<PixelImage, 'rgb'>, pixels: Int32Array): Rgb {
  const middle = (channel: number) => {
    const counts = new Uint32Array(256);
    for (const pixel of pixels) counts[rgb[3 * pixel + channel]]++;
    let level = 0;
    for (let seen = counts[0]; pixels.length && seen <= pixels.length >> 1; seen += counts[level]) level++;
    return level;
  };
  return [middle(0), middle(1), middle(2)];
}
