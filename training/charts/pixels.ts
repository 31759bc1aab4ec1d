/*
 * Turns canvases into the engine's pictures and back, and wears pictures down by JPEG, resizing or
 * blur. The engine's pictures hold three bytes a pixel, a canvas four, so alpha is dropped one way
 * and set to opaque the other. Resizing and JPEG go through a canvas, while blur works on the
 * bytes themselves. The picture passed in is never written to.
 */
import { createCanvas, type SKRSContext2D } from '@napi-rs/canvas';
import type { PixelImage } from '../../lane/image/types.ts';
import { decodeJPEG } from '../../lane/node/jpeg.ts';

/** A canvas's picture as the engine holds pictures. */
export function pixelsOf(ctx: SKRSContext2D): PixelImage {
  const { width: w, height: h } = ctx.canvas;
  const { data } = ctx.getImageData(0, 0, w, h);
  const rgb = new Uint8Array(w * h * 3);
  for (let from = 0, to = 0; to < rgb.length; from += 4) {
    rgb[to++] = data[from];
    rgb[to++] = data[from + 1];
    rgb[to++] = data[from + 2];
  }
  return { rgb, w, h };
}

/** A picture to draw with. */
export function canvasOf({ rgb, w, h }: PixelImage) {
  const canvas = createCanvas(w, h);
  const ctx = canvas.getContext('2d');
  const pixels = ctx.createImageData(w, h);
  // The three writes move `to` on to the alpha byte, and the loop's own `to++` then steps past it.
  for (let from = 0, to = 0; from < rgb.length; to++) {
    pixels.data[to++] = rgb[from++];
    pixels.data[to++] = rgb[from++];
    pixels.data[to++] = rgb[from++];
    pixels.data[to] = 255;
  }
  ctx.putImageData(pixels, 0, 0);
  return canvas;
}

/** What is left of a picture after it was saved as JPEG; `quality` goes up to 100. */
export const recompress = (picture: PixelImage, quality: number): PixelImage =>
  decodeJPEG(canvasOf(picture).encodeSync('jpeg', Math.round(quality)), Number.POSITIVE_INFINITY);

export type Smoothing = 'none' | 'low' | 'medium' | 'high';

export function resize(picture: PixelImage, w: number, h: number, smoothing: Smoothing): PixelImage {
  const ctx = createCanvas(w, h).getContext('2d');
  // Without smoothing each new pixel copies a single old one, so edges stay hard.
  if (smoothing === 'none') ctx.imageSmoothingEnabled = false;
  else ctx.imageSmoothingQuality = smoothing;
  ctx.drawImage(canvasOf(picture), 0, 0, w, h);
  return pixelsOf(ctx);
}

/** Gaussian blur; `spread` in pixels, small ones included. */
export function blur(picture: PixelImage, spread: number): PixelImage {
  const { w, h } = picture;
  // Beyond 2.5 spreads the bell is nearly 0. A spread of 0.3 gives a reach of 1 and three weights,
  // 0.8 gives 2 and five. The spread must be above 0, or the middle weight becomes 0 / 0.
  const reach = Math.max(1, Math.ceil(spread * 2.5));
  const bell = Array.from({ length: 2 * reach + 1 }, (_, i) => Math.exp(-0.5 * ((i - reach) / spread) ** 2));
  const sum = bell.reduce((a, b) => a + b);
  // Weights that add up to 1 keep the picture as bright as it was.
  const weights = Float64Array.from(bell, (weight) => weight / sum);
  /** Where each pixel's neighbours along a side begin; those beyond its ends are its outermost ones. */
  const placesAlong = (length: number, step: number) =>
    Int32Array.from(
      { length: length + 2 * reach },
      (_, i) => Math.max(0, Math.min(length - 1, i - reach)) * step,
    );
  // For 4 pixels, a reach of 1 and a step of 3 the places are 0, 0, 3, 6, 9, 9, so the inner loop
  // needs no check at the borders.
  const [columns, rows] = [placesAlong(w, 3), placesAlong(h, 3 * w)];
  const mixed = (source: Uint8Array, isAcross: boolean): Uint8Array => {
    const places = isAcross ? columns : rows;
    const target = new Uint8Array(source.length);
    for (let y = 0, to = 0; y < h; y++) {
      for (let x = 0; x < w; x++, to += 3) {
        const first = isAcross ? x : y;
        const line = isAcross ? 3 * w * y : 3 * x;
        // Storing into a Uint8Array cuts off the fraction, so starting at a half rounds to the
        // nearest: 99.7 becomes 100.2 and is stored as 100.
        let r = 0.5;
        let g = 0.5;
        let b = 0.5;
        for (let k = 0; k < weights.length; k++) {
          // `places` begins `reach` entries early, so `first + k` stands for the pixel at `first +
          // k - reach`.
          const at = line + places[first + k];
          r += source[at] * weights[k];
          g += source[at + 1] * weights[k];
          b += source[at + 2] * weights[k];
        }
        target[to] = r;
        target[to + 1] = g;
        target[to + 2] = b;
      }
    }
    return target;
  };
  // A Gaussian can be split into one pass across and one down, which takes 2 * (2 * reach + 1)
  // reads a pixel instead of the square of that width.
  return { rgb: mixed(mixed(picture.rgb, true), false), w, h };
}
