import { colourDistance, type Rgb } from '../../../lane/colour/lab.ts';
import { mulberry32 } from '../../../lane/math/shuffle.ts';
import type { FilterPicture } from '../../canvas/state.ts';
import { luma } from '../../pattern/colour.ts';
import { LEAST_ALPHA } from './tones.ts';

/** The slot of pixels that aren't there. */
export const NO_SLOT = 255;

const MOST_SAMPLES = 3000;

export interface ClusterSettings {
  colours: number;
  /** Rounds in which the colours move to the middle of what they stand for. */
  rounds: number;
  /** Colours nearer to each other than this become one; 0 keeps them all. */
  leastDistance: number;
  /** The same seed finds the same colours; null finds others each time. */
  seed: number | null;
}

interface Clusters {
  /** Of each pixel. */
  slots: Uint8Array;
  /** By slot, darkest first. */
  centres: Rgb[];
}

/** The few colours that stand best for a picture's many, found on some of its pixels and then given to all. */
export function clusterColours(picture: FilterPicture, settings: ClusterSettings): Clusters {
  const { data } = picture;
  const random = settings.seed === null ? Math.random : mulberry32(settings.seed);
  const slots = new Uint8Array(data.length / 4).fill(NO_SLOT);
  const there = pixelsThere(picture);
  if (there.length === 0) return { slots, centres: [] };

  const colourAt = (pixel: number): Rgb => [data[pixel * 4], data[pixel * 4 + 1], data[pixel * 4 + 2]];
  const samples = Array.from(pickSome(there.slice(), random), colourAt);
  const starts = chooseStarts(samples, settings.colours, random);
  settle(samples, starts, settings.rounds);
  const centres = settings.leastDistance ? distinct(samples, starts, settings.leastDistance) : starts;
  const byLuma = centres
    .map((centre, number) => ({ centre, number }))
    .sort((one, other) => luma(...one.centre) - luma(...other.centre));
  const slotOf = centres.map((_, wanted) => byLuma.findIndex(({ number }) => number === wanted));
  const nearest = nearestOf(centres);
  for (const pixel of there) {
    const at = pixel * 4;
    slots[pixel] = slotOf[nearest(data[at], data[at + 1], data[at + 2])];
  }
  return { slots, centres: byLuma.map(({ centre }) => centre) };
}

export function pixelsThere({ data }: FilterPicture): Uint32Array<ArrayBuffer> {
  const pixels = new Uint32Array(data.length / 4);
  let count = 0;
  for (let pixel = 0; pixel < pixels.length; pixel++) {
    if (data[pixel * 4 + 3] >= LEAST_ALPHA) pixels[count++] = pixel;
  }
  return pixels.subarray(0, count);
}

/** The first steps of a shuffle; few pixels are taken as they come. */
function pickSome(pixels: Uint32Array, random: () => number): Uint32Array {
  if (pixels.length <= MOST_SAMPLES) return pixels;
  for (let at = 0; at < MOST_SAMPLES; at++) {
    const other = at + Math.floor(random() * (pixels.length - at));
    [pixels[at], pixels[other]] = [pixels[other], pixels[at]];
  }
  return pixels.subarray(0, MOST_SAMPLES);
}

/** Each further start is likely to lie far from those chosen before. */
function chooseStarts(samples: Rgb[], count: number, random: () => number): Rgb[] {
  const starts = [samples[Math.floor(random() * samples.length)]];
  const distances = samples.map(() => Number.POSITIVE_INFINITY);
  while (starts.length < count) {
    let total = 0;
    samples.forEach((sample, at) => {
      distances[at] = Math.min(distances[at], colourDistance(sample, starts[starts.length - 1]) ** 2);
      total += distances[at];
    });
    const reach = random() * total;
    let sum = 0;
    const found = distances.findIndex((own) => {
      sum += own;
      return sum >= reach;
    });
    starts.push(samples[Math.max(0, found)]);
  }
  return starts;
}

/** Moves the centres until no sample changes sides, or the rounds are over. */
function settle(samples: Rgb[], centres: Rgb[], rounds: number): void {
  const sides = new Uint8Array(samples.length);
  for (let round = 0; round < rounds; round++) {
    const nearest = nearestOf(centres);
    const sums = centres.map(() => [0, 0, 0, 0]);
    let hasChanged = false;
    samples.forEach(([red, green, blue], at) => {
      const side = nearest(red, green, blue);
      hasChanged ||= side !== sides[at];
      sides[at] = side;
      const sum = sums[side];
      sum[0] += red;
      sum[1] += green;
      sum[2] += blue;
      sum[3]++;
    });
    sums.forEach(([red, green, blue, count], side) => {
      if (count)
        centres[side] = [Math.round(red / count), Math.round(green / count), Math.round(blue / count)];
    });
    if (!hasChanged) return;
  }
}

/** Of centres that look alike, the one that stands for most. */
function distinct(samples: Rgb[], centres: Rgb[], leastDistance: number): Rgb[] {
  const nearest = nearestOf(centres);
  const counts = centres.map(() => 0);
  for (const sample of samples) counts[nearest(...sample)]++;
  const kept: Rgb[] = [];
  const bySize = centres
    .map((centre, at) => ({ centre, count: counts[at] }))
    .sort((a, b) => b.count - a.count);
  for (const { centre } of bySize) {
    if (kept.every((other) => colourDistance(other, centre) >= leastDistance)) kept.push(centre);
  }
  return kept;
}

/** The number of the nearest centre; of equally near ones the first. */
function nearestOf(centres: Rgb[]): (red: number, green: number, blue: number) => number {
  const flat = Int16Array.from(centres.flat());
  return (red, green, blue) => {
    let best = 0;
    let least = Number.POSITIVE_INFINITY;
    for (let at = 0; at < flat.length; at += 3) {
      const own = (red - flat[at]) ** 2 + (green - flat[at + 1]) ** 2 + (blue - flat[at + 2]) ** 2;
      if (own < least) {
        least = own;
        best = at / 3;
      }
    }
    return best;
  };
}
