import type { Axis } from '../geometry/axis.ts';
import { luma709 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';
import { upperMedian } from '../math/numeric.ts';

/** Ink found between two places along a ruler band, and how far it reaches across the band. */
export interface GlyphRun {
  first: number;
  last: number;
  nearest: number;
  furthest: number;
  /** Its ink pixels. */
  inked: number;
}

/** A band window enlarged, with what is printed on it. */
export interface RulerInk {
  glyphs: GlyphRun[];
  ink: Uint8Array;
  w: number;
  h: number;
  /** The band's own brightness. */
  ground: number;
}

const THRESHOLD = 28;
/** Rows and columns with more ink than this are separators and borders. */
const LINE_SHARE = 0.75;

/** Part of a picture; the right and bottom edges lie outside. */
export interface BandWindow {
  x0: number;
  y0: number;
  x1: number;
  y1: number;
}

export interface InkSearch {
  /** How far ink must lie from the band's brightness. */
  threshold?: number;
  /** Digits of a few pixels are told apart only when enlarged. */
  zoom?: number;
  /** Nothing counts from this place along the band on, in the picture's pixels. */
  end?: number | undefined;
  /** The band's brightness, where the window reaches beyond it. */
  ground?: number;
}

/**
 * What is printed on a ruler band. Digits may be lighter or darker than their band, so ink is told by its distance to
 * the band's brightness, which covers most of the window.
 */
export function glyphsOnBand(
  image: Pick<PixelImage, 'rgb' | 'w'>,
  window: BandWindow,
  axis: Axis,
  { threshold = THRESHOLD, zoom = 1, end, ground }: InkSearch = {},
): RulerInk {
  const { luma, warm, w, h } = enlarge(image, window, zoom);
  const level = ground ?? upperMedian(luma);
  const ink = new Uint8Array(luma.length);
  for (let i = 0; i < ink.length; i++) ink[i] = Number(Math.abs(luma[i] - level) >= threshold && !warm[i]);
  if (end !== undefined) {
    const from = Math.max(0, Math.round((end - (axis === 'X' ? window.x0 : window.y0)) * zoom));
    for (let i = 0; i < ink.length; i++) {
      if ((axis === 'X' ? i % w : Math.floor(i / w)) >= from) ink[i] = 0;
    }
  }
  clearLines(ink, h, w, w, 1);
  clearLines(ink, w, h, 1, w);
  const glyphs = axis === 'X' ? findRuns(ink, w, h, 1, w) : findRuns(ink, h, w, w, 1);
  return { glyphs, ink, w, h, ground: level };
}

/** A window's brightness, enlarged, and which of its pixels are painted over in red. */
function enlarge(
  { rgb, w: imageW }: Pick<PixelImage, 'rgb' | 'w'>,
  { x0, y0, x1, y1 }: BandWindow,
  zoom: number,
) {
  const [width, height] = [x1 - x0, y1 - y0];
  const source = new Float64Array(width * height);
  for (let y = 0, to = 0; y < height; y++) {
    for (let x = 0; x < width; x++) source[to++] = luma709(rgb, ((y0 + y) * imageW + x0 + x) * 3);
  }
  const [w, h] = [width * zoom, height * zoom];
  const luma = new Float64Array(w * h);
  /** Red watermark paint over the digits is no ink. */
  const warm = new Uint8Array(w * h);
  for (let y = 0, to = 0; y < h; y++) {
    const fy = (y + 0.5) / zoom - 0.5;
    const iy = Math.max(0, Math.min(height - 2, Math.floor(fy)));
    const dy = fy - iy;
    for (let x = 0; x < w; x++, to++) {
      const fx = (x + 0.5) / zoom - 0.5;
      const ix = Math.max(0, Math.min(width - 2, Math.floor(fx)));
      const dx = fx - ix;
      const from = iy * width + ix;
      luma[to] =
        source[from] * (1 - dx) * (1 - dy) +
        source[from + 1] * dx * (1 - dy) +
        source[from + width] * (1 - dx) * dy +
        source[from + width + 1] * dx * dy;
      const at = ((y0 + iy) * imageW + x0 + ix) * 3;
      warm[to] = Number(rgb[at] > rgb[at + 2] + 50 && rgb[at] > rgb[at + 1] + 30);
    }
  }
  return { luma, warm, w, h };
}

/** Clears all of `lines` lines that are mostly ink; their pixels lie `step` apart, the lines `stride`. */
function clearLines(ink: Uint8Array, lines: number, length: number, stride: number, step: number): void {
  for (let line = 0; line < lines; line++) {
    let count = 0;
    for (let i = 0; i < length; i++) count += ink[line * stride + i * step];
    if (count >= LINE_SHARE * length) for (let i = 0; i < length; i++) ink[line * stride + i * step] = 0;
  }
}

/** Runs of places along the band with ink, but for specks. */
function findRuns(ink: Uint8Array, places: number, depth: number, stride: number, step: number): GlyphRun[] {
  const runs: GlyphRun[] = [];
  let run: GlyphRun | null = null;
  for (let place = 0; place <= places; place++) {
    let inked = 0;
    let nearest = depth;
    let furthest = -1;
    for (let i = 0; place < places && i < depth; i++) {
      if (!ink[place * stride + i * step]) continue;
      inked++;
      nearest = Math.min(nearest, i);
      furthest = i;
    }
    if (inked) {
      run ??= { first: place, last: place, nearest, furthest, inked: 0 };
      run.last = place;
      run.inked += inked;
      run.nearest = Math.min(run.nearest, nearest);
      run.furthest = Math.max(run.furthest, furthest);
    } else if (run) {
      if (run.inked >= 3 && run.furthest - run.nearest + 1 >= 3) runs.push(run);
      run = null;
    }
  }
  return runs;
}
