import type { Rgb } from '../colour/lab.ts';
import type { GridGeometry } from '../image/types.ts';
import { upperMedian } from '../math/numeric.ts';

/** The colour of a chart's paper beside its grid. */
export interface PaperBase {
  base: Rgb;
  /** The darkness, 0 to 765, that a tenth of the margin's samples stay below. */
  p10: number;
  /** The share of samples that are not quite white. */
  ink: number;
}

const STEP = 7;
const MIN_SAMPLES = 50;
const WHITE = 765;

/** Measures the margin that departs most from white; null when the grid leaves no margin worth measuring. */
export function estimatePaperBase(
  rgb: Uint8Array,
  w: number,
  h: number,
  loc: GridGeometry,
): PaperBase | null {
  const gridRight = Math.min(w, Math.ceil(loc.originX + loc.cols * loc.pitchX));
  const near = (margin: number) => Math.max(0, Math.floor(0.6 * margin));
  const bands = [
    sampleBand(rgb, w, 0, w, near(loc.originY)),
    sampleBand(rgb, w, 0, near(loc.originX), h),
    sampleBand(rgb, w, Math.max(0, w - near(w - gridRight)), w, h),
  ];
  let paper: { samples: Rgb[]; base: Rgb } | null = null;
  for (const samples of bands) {
    if (samples.length < MIN_SAMPLES) continue;
    const channel = (c: number) => upperMedian(samples.map((sample) => sample[c]));
    const base: Rgb = [channel(0), channel(1), channel(2)];
    if (!paper || darkness(base) > darkness(paper.base)) paper = { samples, base };
  }
  if (!paper) return null;

  const dark = Float64Array.from(paper.samples, darkness).sort();
  return {
    base: paper.base,
    p10: dark[Math.floor(0.1 * dark.length)],
    ink: dark.filter((d) => d > 40).length / dark.length,
  };
}

const darkness = ([red, green, blue]: Rgb): number => WHITE - red - green - blue;

/** Every seventh pixel both ways of columns x0 … x1 − 1 and the first `rows` rows. */
function sampleBand(rgb: Uint8Array, w: number, x0: number, x1: number, rows: number): Rgb[] {
  const samples: Rgb[] = [];
  for (let y = 0; y < rows; y += STEP) {
    for (let x = x0; x < x1; x += STEP) {
      const i = (y * w + x) * 3;
      samples.push([rgb[i], rgb[i + 1], rgb[i + 2]]);
    }
  }
  return samples;
}
