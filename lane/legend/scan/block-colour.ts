/*
 * Finds the paint colour of a legend block by sorting its pixels by channel sum into dark, bright
 * and between. A group that fills enough of the block is taken for the paint and averaged;
 * otherwise the commonest colour between the two limits leads. The cases are tried in a fixed
 * order, bright before dark, and the block's own mean is the fallback for an empty choice.
 */
import type { Rgb } from '../../colour/lab.ts';
import { commonestColour, pixelsIn } from '../../image/box-pixels.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import type { Candidate } from './state.ts';

const DARK = 240;
const BRIGHT = 630;

/**
 * Rounds each channel; no pixels would give NaN, so callers check the length first.
 */
export function meanColour({ rgb }: PixelImage, pixels: readonly number[] | Int32Array): Rgb {
  const sum = [0, 0, 0];
  for (const pixel of pixels) for (let i = 0; i < 3; i++) sum[i] += rgb[pixel * 3 + i];
  return sum.map((channel) => Math.round(channel / pixels.length)) as unknown as Rgb;
}

/** A block's colour without the print on it. */
export function blockColour(image: PixelImage, block: Candidate): Rgb {
  const { rgb } = image;
  const { pixels, count, mean } = block;
  const sumOf = (pixel: number) => rgb[3 * pixel] + rgb[3 * pixel + 1] + rgb[3 * pixel + 2];
  const meanOf = (some: Int32Array) => (some.length ? meanColour(image, some) : mean);
  const bright = pixels.filter((pixel) => sumOf(pixel) > BRIGHT);
  // The middle half keeps rims out of the mean. Without bright pixels there, the later cases
  // decide.
  if (bright.length >= 0.4 * count) {
    const inner = pixelsIn(image, middleOf(block)).filter((pixel) => sumOf(pixel) > BRIGHT);
    if (inner.length) return meanColour(image, inner);
  }
  const dark = pixels.filter((pixel) => sumOf(pixel) < DARK);
  if (dark.length >= 0.4 * count) return meanOf(dark);

  const between = pixels.filter((pixel) => sumOf(pixel) >= DARK && sumOf(pixel) <= BRIGHT);
  if (!between.length) {
    if (bright.length >= 0.3 * count) return meanOf(bright);
    return meanOf(pixels.filter((pixel) => sumOf(pixel) <= 750 && spreadOf(rgb, pixel) <= 24));
  }
  let level = commonestColour(rgb, between);
  if (level.every((channel) => channel > 12 * 17)) {
    // Nearly white: a rim or a gloss, when anything darker is there.
    const darker = between.filter((pixel) => sumOf(pixel) <= 570);
    if (darker.length) level = commonestColour(rgb, darker);
  }
  return meanOf(
    pixels.filter((pixel) => {
      // Near a level of (100, 60, 60), a pixel of (130, 75, 70) is 30 + 15 + 10 = 55 away and
      // counts.
      const distance = level.reduce((sum, channel, i) => sum + Math.abs(rgb[3 * pixel + i] - channel), 0);
      return sumOf(pixel) <= BRIGHT && distance <= 60;
    }),
  );
}

const spreadOf = (rgb: Uint8Array, pixel: number): number => {
  const [red, green, blue] = rgb.subarray(3 * pixel, 3 * pixel + 3);
  return Math.max(red, green, blue) - Math.min(red, green, blue);
};

function middleOf({ x0, x1, y0, y1 }: PixelBox): PixelBox {
  const across = Math.floor((x1 - x0) / 4);
  const down = Math.floor((y1 - y0) / 4);
  return { x0: x0 + across, x1: x1 - across, y0: y0 + down, y1: y1 - down };
}
