import { boxSize, type PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { type Candidate, centreX } from './state.ts';

/** Quantities are dark: the sum of a pixel's channels stays below this. */
export const DARK = 360;
/** A line of digits is no lower. */
const MIN_ROWS = 6;

/** Where a block's quantity is looked for, in pixels of the picture. */
interface Window {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** The line of print under a block, as wide as it is, without the next row's blocks. */
export function legendXRegion(image: PixelImage, block: Candidate): PixelBox {
  const window = clipped(image, windowBelow(image, block));
  if (window.h >= 4) narrowToText(image, block, window);
  if (window.h >= 4) widenToText(image, block, window);
  return { x0: window.x, x1: window.x + window.w - 1, y0: window.y, y1: window.y + window.h - 1 };
}

function windowBelow({ w, h }: PixelImage, block: Candidate): Window {
  const size = boxSize(block);
  if (block.slot === 'text' && block.slotSize) {
    const width = Math.min(w, Math.round(2 * block.slotSize));
    const y = Math.min(h - 1, Math.round((block.y0 + block.y1) / 2 + 0.72 * block.slotSize));
    const x = Math.max(0, Math.round(centreX(block) - width / 2));
    return { x, y, w: width, h: Math.min(h - y, Math.round(0.9 * block.slotSize)) };
  }
  let width = Math.min(w - block.x0, Math.round(2.4 * size.w));
  let x = Math.max(0, block.x0 - Math.floor((width - size.w) / 2));
  const { left, right } = block.neighbours ?? { left: null, right: null };
  if (left !== null) x = Math.max(x, Math.round(left + 2));
  if (right !== null) width = Math.min(width, Math.max(6, Math.round(right - 2) - x));
  const y = Math.min(h - 1, block.y1 + 2);
  return { x, y, w: width, h: Math.min(h - y, Math.round(1.15 * size.h)) };
}

function clipped({ w }: PixelImage, window: Window): Window {
  const x = Math.min(window.x, w - 1);
  return { ...window, x, w: Math.min(window.w, w - x) };
}

const isDark = ({ rgb, w }: PixelImage, x: number, y: number): boolean => {
  const at = (y * w + x) * 3;
  return rgb[at] + rgb[at + 1] + rgb[at + 2] < DARK;
};

/** Keeps the first band of rows that look like print; rows of a colour block have longer runs. */
function narrowToText(image: PixelImage, block: Candidate, window: Window): void {
  const longest = Math.max(18, Math.round(0.45 * boxSize(block).w));
  const isText = (y: number) => {
    let dark = 0;
    let run = 0;
    for (let x = window.x; x < window.x + window.w; x++) {
      run = isDark(image, x, y) ? run + 1 : 0;
      if (run > longest) return false;
      if (run) dark++;
    }
    return dark >= 2;
  };
  let start = window.y;
  for (let y = window.y; y <= window.y + window.h; y++) {
    if (y < window.y + window.h && isText(y)) continue;
    if (y - start >= MIN_ROWS) {
      window.y = Math.max(window.y, start - 2);
      window.h = Math.min(image.h - window.y, y - start + 4);
      return;
    }
    start = y + 1;
  }
}

/** Takes in the columns of print that go on beyond the window, up to six block widths. */
function widenToText(image: PixelImage, block: Candidate, window: Window): void {
  const hasInk = (x: number) => {
    for (let y = window.y; y < window.y + window.h; y++) if (isDark(image, x, y)) return true;
    return false;
  };
  let left = window.x;
  let right = window.x + window.w - 1;
  while (right < image.w - 1 && hasInk(right + 1)) right++;
  while (left > 0 && hasInk(left - 1)) left--;
  const most = Math.round(6 * boxSize(block).w);
  if (right - left + 1 > most) {
    left = Math.max(left, Math.round(centreX(block)) - Math.floor(most / 2));
    right = Math.min(right, left + most - 1);
  }
  window.x = left;
  window.w = right - left + 1;
}
