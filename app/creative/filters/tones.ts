import type { FilterPicture } from '../../canvas/state.ts';
import { luma } from '../../pattern/colour.ts';

type Pixels = Uint8ClampedArray<ArrayBuffer>;

/** Pixels below this alpha count as not there. */
export const LEAST_ALPHA = 50;

interface LineSettings {
  /** The finer of the two blurs whose difference makes the lines: small for fine detail. */
  sigma: number;
  /** How much of the coarser blur is taken off: the more, the thicker the lines. */
  tau: number;
  /** Differences from here on are paper. */
  eps: number;
}

const COARSER = 1.6;
const STEEPNESS = 200;

/** A drawing in black lines: dark where the picture is darker than its surroundings. */
export function drawLines(picture: FilterPicture, { sigma, tau, eps }: LineSettings): Pixels {
  const greys = greysOf(picture, 255);
  const fine = blur(greys, picture, sigma);
  const coarse = blur(greys, picture, sigma * COARSER);
  return greyPixels(greys.length, (pixel) => {
    const difference = (fine[pixel] - tau * coarse[pixel]) / 255;
    return difference >= eps ? 255 : (255 * (1 + Math.tanh(STEEPNESS * (difference - eps)))) / 2;
  });
}

interface GreySettings {
  contrast: number;
  bright: number;
}

const GREY_GROUND = 244;

export function drawGreys(picture: FilterPicture, { contrast, bright }: GreySettings): Pixels {
  const greys = greysOf(picture, GREY_GROUND);
  return greyPixels(greys.length, (pixel) => greys[pixel] * contrast + bright);
}

function greysOf({ data }: FilterPicture, ground: number): Float32Array {
  return Float32Array.from({ length: data.length / 4 }, (_, pixel) => {
    const at = pixel * 4;
    return data[at + 3] < LEAST_ALPHA ? ground : luma(data[at], data[at + 1], data[at + 2]);
  });
}

function greyPixels(count: number, greyAt: (pixel: number) => number): Pixels {
  const pixels = new Uint8ClampedArray(count * 4).fill(255);
  for (let pixel = 0; pixel < count; pixel++) {
    const at = pixel * 4;
    pixels[at] = greyAt(pixel);
    pixels[at + 1] = pixels[at + 2] = pixels[at];
  }
  return pixels;
}

function blur(greys: Float32Array, { width, height }: FilterPicture, sigma: number): Float32Array {
  const radius = Math.ceil(3 * sigma);
  const weights = Float32Array.from({ length: 2 * radius + 1 }, (_, tap) =>
    Math.exp(-((tap - radius) ** 2) / (2 * sigma * sigma)),
  );
  return blurRowsAndTurn(blurRowsAndTurn(greys, width, height, weights), height, width, weights);
}

/** Blurs along the rows, and answers them as columns: done twice, the picture is blurred both ways and upright. */
function blurRowsAndTurn(
  source: Float32Array,
  width: number,
  height: number,
  weights: Float32Array,
): Float32Array {
  const radius = (weights.length - 1) / 2;
  const turned = new Float32Array(source.length);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const from = y * width + x - radius;
      const first = Math.max(0, radius - x);
      const end = Math.min(weights.length, width + radius - x);
      let sum = 0;
      let weight = 0;
      for (let tap = first; tap < end; tap++) {
        sum += weights[tap] * source[from + tap];
        weight += weights[tap];
      }
      turned[x * height + y] = sum / weight;
    }
  }
  return turned;
}
