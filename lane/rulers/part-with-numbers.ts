import type { Axis } from '../geometry/axis.ts';
import type { PixelImage } from '../image/types.ts';
import type { BandWindow } from './glyphs.ts';

const INK = 28;
/** Cells that a ruler must hold with print on even ground, and how far grounds may differ from one to the next. */
const PRINTED_MIN = 5;
const EVEN = 12;
/** Some rulers are tinted by turns, five cells long each. */
const GROUNDS = 2;
/** Cells without print that a ruler may have, and cells read beyond its ends. */
const GAP = 12;
const MORE = 3;
const SOME_CELLS = 14;

/**
 * The part of a window in which a ruler may lie, not longer than it takes to tell; the grid's cells may begin anywhere
 * along it. Null for most windows, which hold beads or nothing.
 */
export function partWithNumbers(
  image: PixelImage,
  window: BandWindow,
  axis: Axis,
  pitch: number,
): BandWindow | null {
  const [start, end, side, sideEnd] =
    axis === 'X'
      ? [window.x0, window.x1, window.y0, window.y1]
      : [window.y0, window.y1, window.x0, window.x1];
  const depth = axis === 'X' ? image.h : image.w;
  const square = Math.max(0, Math.min(depth - pitch, (side + sideEnd - pitch) / 2));
  const last = Math.floor((end - start) / pitch) - 2;
  let longest: Stretch | null = null;
  for (const phase of [0, 0.25, 0.5, 0.75]) {
    const stretch = evenlyPrinted(last, (cell) => {
      const place = start + (phase + cell) * pitch;
      return axis === 'X'
        ? groundOfPrint(image, place, square, pitch)
        : groundOfPrint(image, square, place, pitch);
    });
    if (stretch && stretch.printed > (longest?.printed ?? PRINTED_MIN - 1)) longest = stretch;
  }
  if (!longest) return null;
  const middle = start + ((longest.first + longest.last + 1) / 2) * pitch;
  const from = Math.max(start, Math.round(middle - (SOME_CELLS / 2) * pitch));
  const to = Math.min(end, Math.round(middle + (SOME_CELLS / 2) * pitch));
  return axis === 'X' ? { ...window, x0: from, x1: to } : { ...window, y0: from, y1: to };
}

interface Stretch {
  first: number;
  last: number;
  printed: number;
}

/**
 * Where cells hold a little print on one ground or two. Beads differ from cell to cell, and paper holds no print. Every
 * second cell is looked at.
 */
function evenlyPrinted(end: number, groundAt: (cell: number) => number): Stretch | null {
  let longest: Stretch | null = null;
  let stretch: Stretch | null = null;
  let grounds: readonly number[] = [];
  for (let cell = 0; cell <= end; cell += 2) {
    const ground = groundAt(cell);
    if (ground < 0) continue;
    const others = grounds.filter((other) => Math.abs(other - ground) > EVEN);
    if (stretch && others.length < GROUNDS && cell - stretch.last <= GAP) grounds = [ground, ...others];
    else {
      stretch = { first: cell, last: cell, printed: 0 };
      grounds = [ground];
    }
    stretch.last = cell;
    stretch.printed++;
    if (!longest || stretch.printed > longest.printed) longest = stretch;
  }
  return (
    longest && {
      ...longest,
      first: Math.max(0, longest.first - MORE),
      last: Math.min(end, longest.last + MORE),
    }
  );
}

const SAMPLES = 13;

/** The brightness of the ground in a cell with a little print; -1 for cells without any, and for busy ones. */
function groundOfPrint({ rgb, w }: PixelImage, left: number, top: number, pitch: number): number {
  const levels = new Uint16Array(256);
  const step = (0.76 * pitch) / (SAMPLES - 1);
  for (let j = 0; j < SAMPLES; j++) {
    const row = Math.floor(top + 0.12 * pitch + j * step) * w;
    // Green alone is close enough to brightness.
    for (let i = 0; i < SAMPLES; i++)
      levels[rgb[(row + Math.floor(left + 0.12 * pitch + i * step)) * 3 + 1]]++;
  }
  const count = SAMPLES * SAMPLES;
  let ground = 0;
  for (let below = levels[0]; below * 2 <= count; below += levels[ground]) ground++;
  let ink = 0;
  for (let level = 0; level < 256; level++) if (Math.abs(level - ground) >= INK) ink += levels[level];
  return ink >= 0.03 * count && ink <= 0.45 * count ? ground : -1;
}
