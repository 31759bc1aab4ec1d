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
  if (smoothing === 'none') ctx.imageSmoothingEnabled = false;
  else ctx.imageSmoothingQuality = smoothing;
  ctx.drawImage(canvasOf(picture), 0, 0, w, h);
  return pixelsOf(ctx);
}

/** Gaussian blur; `spread` in pixels, small ones included. */
export function blur(picture: PixelImage, spread: number): PixelImage {
  const reach = Math.max(1, Math.ceil(spread * 2.5));
  const weights = Float32Array.from({ length: 2 * reach + 1 }, (_, i) =>
    Math.exp(-0.5 * ((i - reach) / spread) ** 2),
  );
  const sum = weights.reduce((a, b) => a + b);
  const pass = (source: Uint8Array, length: number, stride: number, lanes: number, laneStride: number) => {
    const target = new Uint8Array(source.length);
    for (let lane = 0; lane < lanes; lane++) {
      const start = lane * laneStride;
      for (let i = 0; i < length; i++) {
        let r = 0;
        let g = 0;
        let b = 0;
        for (let k = -reach; k <= reach; k++) {
          const at = start + Math.max(0, Math.min(length - 1, i + k)) * stride;
          const weight = weights[k + reach];
          r += source[at] * weight;
          g += source[at + 1] * weight;
          b += source[at + 2] * weight;
        }
        const to = start + i * stride;
        target[to] = r / sum + 0.5;
        target[to + 1] = g / sum + 0.5;
        target[to + 2] = b / sum + 0.5;
      }
    }
    return target;
  };
  const { rgb, w, h } = picture;
  const across = pass(rgb, w, 3, h, 3 * w);
  return { rgb: pass(across, h, 3 * w, w, 3), w, h };
}
