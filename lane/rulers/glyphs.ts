import { luma709 } from '../image/luma.ts';
import type { PixelImage } from '../image/types.ts';
import { upperMedian } from '../math/numeric.ts';

/** Ink found between two places along a ruler band; `lo` and `hi` bound it across the band. */
export interface GlyphRun {
  a: number;
  b: number;
  lo: number;
  hi: number;
  /** Its ink pixels. */
  n: number;
}

/** A band window enlarged, with what is printed on it. */
export interface RulerInk {
  glyphs: GlyphRun[];
  ink: Uint8Array;
  zw: number;
  zh: number;
  /** The band's own brightness. */
  bgL: number;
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
export function rocrGlyphsIn(
  image: Pick<PixelImage, 'rgb' | 'w'>,
  window: BandWindow,
  axis: 'x' | 'y',
  { threshold = THRESHOLD, zoom = 1, end, ground }: InkSearch = {},
): RulerInk {
  const { luma, warm, zw, zh } = enlarge(image, window, zoom);
  const bgL = ground ?? upperMedian(luma);
  const ink = new Uint8Array(luma.length);
  for (let i = 0; i < ink.length; i++) ink[i] = Number(Math.abs(luma[i] - bgL) >= threshold && !warm[i]);
  if (end !== undefined) {
    const from = Math.max(0, Math.round((end - (axis === 'x' ? window.x0 : window.y0)) * zoom));
    for (let i = 0; i < ink.length; i++) {
      if ((axis === 'x' ? i % zw : Math.floor(i / zw)) >= from) ink[i] = 0;
    }
  }
  clearLines(ink, zh, zw, zw, 1);
  clearLines(ink, zw, zh, 1, zw);
  const glyphs = axis === 'x' ? findRuns(ink, zw, zh, 1, zw) : findRuns(ink, zh, zw, zw, 1);
  return { glyphs, ink, zw, zh, bgL };
}

/** A window's brightness, enlarged, and which of its pixels are painted over in red. */
function enlarge({ rgb, w }: Pick<PixelImage, 'rgb' | 'w'>, { x0, y0, x1, y1 }: BandWindow, zoom: number) {
  const [width, height] = [x1 - x0, y1 - y0];
  const source = new Float64Array(width * height);
  for (let y = 0, to = 0; y < height; y++) {
    for (let x = 0; x < width; x++) source[to++] = luma709(rgb, ((y0 + y) * w + x0 + x) * 3);
  }
  const zw = width * zoom;
  const zh = height * zoom;
  const luma = new Float64Array(zw * zh);
  /** Red watermark paint over the digits is no ink. */
  const warm = new Uint8Array(zw * zh);
  for (let y = 0, to = 0; y < zh; y++) {
    const fy = (y + 0.5) / zoom - 0.5;
    const iy = Math.max(0, Math.min(height - 2, Math.floor(fy)));
    const dy = fy - iy;
    for (let x = 0; x < zw; x++, to++) {
      const fx = (x + 0.5) / zoom - 0.5;
      const ix = Math.max(0, Math.min(width - 2, Math.floor(fx)));
      const dx = fx - ix;
      const from = iy * width + ix;
      luma[to] =
        source[from] * (1 - dx) * (1 - dy) +
        source[from + 1] * dx * (1 - dy) +
        source[from + width] * (1 - dx) * dy +
        source[from + width + 1] * dx * dy;
      const at = ((y0 + iy) * w + x0 + ix) * 3;
      warm[to] = Number(rgb[at] > rgb[at + 2] + 50 && rgb[at] > rgb[at + 1] + 30);
    }
  }
  return { luma, warm, zw, zh };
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
    let n = 0;
    let lo = depth;
    let hi = -1;
    for (let i = 0; place < places && i < depth; i++) {
      if (!ink[place * stride + i * step]) continue;
      n++;
      lo = Math.min(lo, i);
      hi = i;
    }
    if (n) {
      run ??= { a: place, b: place, lo, hi, n: 0 };
      run.b = place;
      run.n += n;
      run.lo = Math.min(run.lo, lo);
      run.hi = Math.max(run.hi, hi);
    } else if (run) {
      if (run.n >= 3 && run.hi - run.lo + 1 >= 3) runs.push(run);
      run = null;
    }
  }
  return runs;
}
