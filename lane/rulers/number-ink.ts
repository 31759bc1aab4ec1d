import type { InkMask } from '../glyph/ink.ts';
import type { PixelImage } from '../image/types.ts';
import { upperMedian } from '../math/numeric.ts';
import { type BandWindow, clearLines, enlarge } from './glyphs.ts';

/** Ink lies further from its ground than the first, and than the second as a share of the strongest print. */
const FAINTEST = 14;
const INK_SHARE = 0.55;
/** So much of a cell's ink is at least as strong as the strongest counts: the rest are its edges. */
const STRONGEST = 0.2;
/** Separators go from one side of a ruler to the other, wide numbers nearly so. */
const SEPARATOR = 0.95;
const LEVELS = 256;

/**
 * What is printed along a ruler whose cells are `pitch` pixels long, enlarged. Each cell has its own ground: light falls
 * unevenly on paper, and watermarks lie over it. In dim light there is little between ground and print.
 */
export function numberInk(
  image: Pick<PixelImage, 'rgb' | 'w'>,
  window: BandWindow,
  axis: 'x' | 'y',
  pitch: number,
  zoom: number,
): InkMask {
  const { luma, zw: w, zh: h } = enlarge(image, window, zoom);
  const isLevel = axis === 'x';
  const length = isLevel ? w : h;
  const cellAt = Int32Array.from({ length }, (_, i) => Math.floor(i / (pitch * zoom)));
  const cellOf = (i: number) => cellAt[isLevel ? i % w : Math.floor(i / w)];
  const histograms = (values: ArrayLike<number>, counts: (i: number) => boolean) => {
    const cells = Array.from({ length: cellAt[length - 1] + 1 }, () => new Uint32Array(LEVELS));
    for (let i = 0; i < values.length; i++) if (counts(i)) cells[cellOf(i)][values[i]]++;
    return cells;
  };

  const levels = new Uint8ClampedArray(luma);
  const grounds = histograms(levels, () => true).map((cell) => levelAbove(cell, 0.5));
  const distance = levels.map((level, i) => Math.abs(level - grounds[cellOf(i)]));
  const ink = distance.map((value) => Number(value >= FAINTEST));
  if (isLevel) {
    clearLongRuns(ink, h, w, w, 1, pitch * zoom);
    clearLines(ink, w, h, 1, w, SEPARATOR);
  } else {
    clearLongRuns(ink, w, h, 1, w, pitch * zoom);
    clearLines(ink, h, w, w, 1, SEPARATOR);
  }
  const printed = histograms(distance, (i) => ink[i] > 0).filter((cell) => cell.some((count) => count > 0));
  const least = INK_SHARE * upperMedian(printed.map((cell) => levelAbove(cell, STRONGEST)));
  return { ink: new Uint8Array(ink.map((value, i) => (distance[i] >= least ? value : 0))), w, h };
}

/** The level above which lies a share of what a histogram counts. */
function levelAbove(histogram: Uint32Array, share: number): number {
  const most = share * histogram.reduce((a, b) => a + b, 0);
  let level = histogram.length - 1;
  for (let above = histogram[level]; level > 0 && above <= most; above += histogram[level]) level--;
  return level;
}

/** Clears what is longer along `lines` lines than any print: frames and a grid's lines. */
export function clearLongRuns(
  ink: Uint8Array | Uint8ClampedArray,
  lines: number,
  length: number,
  stride: number,
  step: number,
  longest: number,
): void {
  for (let line = 0; line < lines; line++) {
    let start = 0;
    for (let i = 0; i <= length; i++) {
      if (i < length && ink[line * stride + i * step]) continue;
      if (i - start > longest) for (let at = start; at < i; at++) ink[line * stride + at * step] = 0;
      start = i + 1;
    }
  }
}
