import type { Rgb } from '../../colour/lab.ts';
import type { PixelImage } from '../../image/types.ts';
import { meanColour } from './candidates.ts';
import type { Candidate } from './state.ts';

const DARK = 240;
const BRIGHT = 630;

/** A block's colour without the print on it. */
export function blockColour(image: PixelImage, block: Candidate): Rgb {
  const { rgb } = image;
  const { pixels, count, mean } = block;
  const sumOf = (pixel: number) => rgb[3 * pixel] + rgb[3 * pixel + 1] + rgb[3 * pixel + 2];
  const meanOf = (some: readonly number[]) => (some.length ? meanColour(image, some) : mean);
  const bright = pixels.filter((pixel) => sumOf(pixel) > BRIGHT);
  if (bright.length >= 0.4 * count) {
    const inner = centralPixels(image, block).filter((pixel) => sumOf(pixel) > BRIGHT);
    if (inner.length) return meanColour(image, inner);
  }
  const dark = pixels.filter((pixel) => sumOf(pixel) < DARK);
  if (dark.length >= 0.4 * count) return meanOf(dark);

  const between = pixels.filter((pixel) => sumOf(pixel) >= DARK && sumOf(pixel) <= BRIGHT);
  if (!between.length) {
    if (bright.length >= 0.3 * count) return meanOf(bright);
    return meanOf(pixels.filter((pixel) => sumOf(pixel) <= 750 && spreadOf(rgb, pixel) <= 24));
  }
  let level = commonest(rgb, between);
  if (level.every((channel) => channel > 12 * 17)) {
    // Nearly white: a rim or a gloss, when anything darker is there.
    const darker = between.filter((pixel) => sumOf(pixel) <= 570);
    if (darker.length) level = commonest(rgb, darker);
  }
  return meanOf(
    pixels.filter((pixel) => {
      const distance = level.reduce((sum, channel, i) => sum + Math.abs(rgb[3 * pixel + i] - channel), 0);
      return sumOf(pixel) <= BRIGHT && distance <= 60;
    }),
  );
}

const spreadOf = (rgb: Uint8Array, pixel: number): number => {
  const [red, green, blue] = rgb.subarray(3 * pixel, 3 * pixel + 3);
  return Math.max(red, green, blue) - Math.min(red, green, blue);
};

function centralPixels({ w, h }: PixelImage, { x0, x1, y0, y1 }: Candidate): number[] {
  const across = Math.floor((x1 - x0) / 4);
  const down = Math.floor((y1 - y0) / 4);
  const pixels: number[] = [];
  for (let y = Math.max(0, y0 + down); y <= Math.min(h - 1, y1 - down); y++) {
    for (let x = Math.max(0, x0 + across); x <= Math.min(w - 1, x1 - across); x++) pixels.push(y * w + x);
  }
  return pixels;
}

/** The colour that most pixels have, to sixteen levels a channel; the darkest on ties. */
function commonest(rgb: Uint8Array, pixels: readonly number[]): Rgb {
  const counts = new Uint32Array(4096);
  for (const pixel of pixels) {
    counts[((rgb[3 * pixel] >> 4) << 8) | ((rgb[3 * pixel + 1] >> 4) << 4) | (rgb[3 * pixel + 2] >> 4)]++;
  }
  const key = counts.indexOf(counts.reduce((most, count) => Math.max(most, count)));
  return [17 * (key >> 8), 17 * ((key >> 4) & 15), 17 * (key & 15)];
}
