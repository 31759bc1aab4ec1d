import type { PixelImage } from './types.ts';

/**
 * How a photographed chart's lines lean. `slope` is how far lines that should be upright (level) move sideways per
 * pixel of their length in the image's middle, `spread` how much that grows per pixel across: lines that should be
 * parallel converge.
 */
export interface Lean {
  slope: number;
  spread: number;
}

export interface Tilt {
  upright: Lean;
  level: Lean;
}

/** Rows summed into one strip: few enough that a line barely moves within them. */
const STRIP = 12;
/** A photograph held less straight than this isn't put right. */
const MAX_SLOPE = 0.1;
/** The first search takes every third strip and steps of three pixels. */
const COARSE = 3;
/** Strong edges, such as black print, count no more than this. */
const MAX_EDGE = 48;

/** Measures the lean of a picture's lines from all its edges; zero for a picture that needs no straightening. */
export function measureTilt(image: PixelImage): Tilt {
  return { upright: measureLean(image, 'upright'), level: measureLean(image, 'level') };
}

/** Edge strength by strip, along the axis that the lines cut. */
interface Strips {
  edges: Float32Array;
  length: number;
  /** Where each strip lies along the lines, from the image's middle. */
  at: Float64Array;
}

function edgeStrips({ rgb, w, h }: PixelImage, lines: keyof Tilt): Strips {
  const [length, depth, step, row] = lines === 'upright' ? [w, h, 3, w * 3] : [h, w, w * 3, 3];
  const count = Math.floor(depth / STRIP);
  const edges = new Float32Array(count * length);
  for (let strip = 0; strip < count; strip++) {
    for (let line = strip * STRIP; line < (strip + 1) * STRIP; line += 2) {
      // Green alone tells edges well enough.
      let pixel = line * row + step + 1;
      for (let t = 1, to = strip * length + 1; t < length - 1; t++, to++, pixel += step) {
        edges[to] += Math.min(MAX_EDGE, Math.abs(rgb[pixel + step] - rgb[pixel - step]));
      }
    }
  }
  return { edges, length, at: Float64Array.from({ length: count }, (_, i) => (i + 0.5) * STRIP - depth / 2) };
}

/** How sharply the edges of [from, to) fall together when every `stride`th strip is shifted against a lean. */
function sharpness(
  { edges, length, at }: Strips,
  { slope, spread }: Lean,
  stride = 1,
  from = 0,
  to = length,
): number {
  const sums = new Float64Array(length);
  for (let strip = 0; strip < at.length; strip += stride) {
    const grow = spread * at[strip];
    const shift = slope * at[strip] - (grow * length) / 2 + 0.5;
    for (let t = from; t < to; t++) {
      const source = t + Math.floor(shift + grow * t);
      if (source >= 0 && source < length) sums[t] += edges[strip * length + source];
    }
  }
  let energy = 0;
  for (const sum of sums) energy += sum * sum;
  return energy;
}

function measureLean(image: PixelImage, lines: keyof Tilt): Lean {
  const strips = edgeStrips(image, lines);
  const { length } = strips;
  const depth = strips.at.length * STRIP;
  // Steps that move the end of a line by one pixel, and the lines in the corners against each other by one.
  const slopeStep = 2 / depth;
  const spreadStep = 4 / (depth * length);

  const steepest = (from: number, to: number): number => {
    let best = 0;
    let top = sharpness(strips, { slope: 0, spread: 0 }, COARSE, from, to);
    for (let slope = -MAX_SLOPE; slope <= MAX_SLOPE; slope += COARSE * slopeStep) {
      const sharp = sharpness(strips, { slope, spread: 0 }, COARSE, from, to);
      if (sharp > top) [best, top] = [slope, sharp];
    }
    return best;
  };
  // Lines that converge lean differently at both ends.
  const third = Math.floor(length / 3);
  const [first, middle, last] = [0, third, 2 * third].map((from) => steepest(from, from + third));
  const starts: Lean[] = [
    { slope: 0, spread: 0 },
    ...[first, middle, last].map((slope) => ({ slope, spread: 0 })),
    { slope: (first + middle + last) / 3, spread: (last - first) / (2 * third) },
  ];

  let best = starts[0];
  let top = 0;
  const improves = (lean: Lean): boolean => {
    const sharp = sharpness(strips, lean);
    if (sharp <= top) return false;
    [best, top] = [lean, sharp];
    return true;
  };
  for (const start of starts) improves(start);
  for (let step = 4; step >= 0.5; step /= 2) {
    const neighbours = () => [
      { ...best, slope: best.slope + step * slopeStep },
      { ...best, slope: best.slope - step * slopeStep },
      { ...best, spread: best.spread + step * spreadStep },
      { ...best, spread: best.spread - step * spreadStep },
    ];
    while (neighbours().some(improves));
  }
  return best;
}
