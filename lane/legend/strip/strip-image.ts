import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';

/** A picture, or some rows of one, with what a strip's finders ask of each pixel. */
export interface StripImage extends PixelImage {
  /** The mean of the channels. */
  brightness: Float32Array;
  /** How far the channels lie apart. */
  spread: Uint8Array;
}

/** The rows `y0` to `y1` of a picture, both included. */
export function stripImage({ rgb, w }: PixelImage, y0: number, y1: number): StripImage {
  const rows = { rgb: rgb.subarray(3 * w * y0, 3 * w * (y1 + 1)), w, h: y1 - y0 + 1 };
  const brightness = new Float32Array(w * rows.h);
  const spread = new Uint8Array(w * rows.h);
  for (let i = 0, at = 0; i < spread.length; i++, at += 3) {
    const red = rows.rgb[at];
    const green = rows.rgb[at + 1];
    const blue = rows.rgb[at + 2];
    brightness[i] = (red + green + blue) / 3;
    spread[i] = Math.max(red, green, blue) - Math.min(red, green, blue);
  }
  return { ...rows, brightness, spread };
}

/** Tells pixels of a colour from paper. */
export type Coloured = (image: StripImage, pixel: number) => boolean;

export const isColoured: Coloured = ({ brightness, spread }, pixel) =>
  brightness[pixel] <= 238 || spread[pixel] >= 22;

/** Also the palest beads; soft edges and compressed paper too. */
export const isTinted: Coloured = ({ brightness, spread }, pixel) =>
  brightness[pixel] < 247 || spread[pixel] > 4;

/** The share of coloured pixels in each row. */
export function rowShares(image: StripImage): Float64Array {
  const { w, h } = image;
  const shares = new Float64Array(h);
  for (let y = 0; y < h; y++) {
    let count = 0;
    for (let i = y * w; i < (y + 1) * w; i++) if (isColoured(image, i)) count++;
    shares[y] = count / w;
  }
  return shares;
}

/** For columns `x0` to `x1` the share of rows `y0` to `y1` that is coloured. */
export function columnShares(
  image: StripImage,
  { x0, x1, y0, y1 }: PixelBox,
  coloured: Coloured = isColoured,
): Float64Array {
  const shares = new Float64Array(x1 - x0 + 1);
  for (let x = x0; x <= x1; x++) {
    let count = 0;
    for (let y = y0; y <= y1; y++) if (coloured(image, y * image.w + x)) count++;
    shares[x - x0] = count / (y1 - y0 + 1);
  }
  return shares;
}

export interface Run {
  from: number;
  /** The first place after the run, which still belongs to it; the last place where the run reaches the end. */
  to: number;
}

export const runLength = ({ from, to }: Run): number => to - from + 1;

/** The runs of values above `threshold`. */
export function runsAbove(values: ArrayLike<number>, threshold: number, start = 0): Run[] {
  const runs: Run[] = [];
  let from = -1;
  for (let i = start; i < values.length; i++) {
    if (values[i] > threshold) {
      if (from < 0) from = i;
    } else if (from >= 0) {
      runs.push({ from, to: i });
      from = -1;
    }
  }
  if (from >= 0) runs.push({ from, to: values.length - 1 });
  return runs;
}
