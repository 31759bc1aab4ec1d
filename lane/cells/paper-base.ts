import type { Rgb } from '../colour/lab.ts';
import type { EngineContext } from '../core/context.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import { medianColour, pixelsIn } from '../image/box-pixels.ts';
import type { PixelImage } from '../image/types.ts';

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
export function estimatePaperBase(image: PixelImage, loc: GridGeometry): PaperBase | null {
  const { rgb, w, h } = image;
  const gridRight = Math.min(w, Math.ceil(loc.originX + loc.cols * loc.pitchX));
  const near = (margin: number) => Math.max(0, Math.floor(0.6 * margin));
  const bands = [
    { x0: 0, x1: w - 1, y0: 0, y1: near(loc.originY) - 1 },
    { x0: 0, x1: near(loc.originX) - 1, y0: 0, y1: h - 1 },
    { x0: w - near(w - gridRight), x1: w - 1, y0: 0, y1: h - 1 },
  ];
  let paper: { samples: Int32Array; base: Rgb } | null = null;
  for (const band of bands) {
    const samples = pixelsIn(image, band, STEP);
    if (samples.length < MIN_SAMPLES) continue;
    const base = medianColour(image, samples);
    if (!paper || darkness(base) > darkness(paper.base)) paper = { samples, base };
  }
  if (!paper) return null;

  const dark = paper.samples
    .map((pixel) => darkness([rgb[3 * pixel], rgb[3 * pixel + 1], rgb[3 * pixel + 2]]))
    .sort();
  return {
    base: paper.base,
    p10: dark[Math.floor(0.1 * dark.length)],
    ink: dark.filter((d) => d > 40).length / dark.length,
  };
}

const darkness = ([red, green, blue]: Rgb): number => WHITE - red - green - blue;

/** Paper that is light yet far from white, tinted or evenly grey. */
export function hasWatermark({ setting }: EngineContext, { base, p10, ink }: PaperBase): boolean {
  const [red, green, blue] = base;
  const brightness = (2 * red + 3 * green + blue) / 6;
  const fromWhite = WHITE - red - green - blue;
  const tinted = Math.max(...base) - Math.min(...base) >= setting('WM_PAPER_SAT');
  const grey = p10 >= setting('WM_PAPER_P10') && ink >= setting('WM_PAPER_INK');
  return brightness >= setting('WM_PAPER_LUM') && fromWhite > setting('WM_PAPER_DEV') && (tinted || grey);
}
