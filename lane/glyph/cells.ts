import { CELL } from '../cells/patch.ts';
import type { CellPatch } from '../image/types.ts';

const GLYPH = 20;

export const whiteCell = (): CellPatch => new Uint8Array(CELL * CELL * 3).fill(255);

export function paint(cell: CellPatch, x: number, y: number, grey: number): void {
  cell.fill(grey, (y * CELL + x) * 3, (y * CELL + x) * 3 + 3);
}

/** The place of a picture of w × h pixels, drawn at `scale`, in the middle of a square cell. */
export function centred(w: number, h: number, scale: number, cell = CELL) {
  const width = Math.max(1, Math.round(w * scale));
  const height = Math.max(1, Math.round(h * scale));
  return { width, height, left: (cell - width) >> 1, top: (cell - height) >> 1 };
}

/** A window of an ink mask as a glyph cell: its longer side 20 pixels, centred, grey where ink covers a pixel partly. */
export function mkCell(
  cx0: number,
  cy0: number,
  cw2: number,
  ch2: number,
  maskInk: ArrayLike<number>,
  mw: number,
): CellPatch {
  const cell = whiteCell();
  const scale = GLYPH / Math.max(cw2, ch2);
  const { width, height, left, top } = centred(cw2, ch2, scale);
  for (let ty = 0; ty < height; ty++) {
    const y0 = Math.floor(ty / scale);
    const y1 = Math.min(ch2, Math.ceil((ty + 1) / scale));
    for (let tx = 0; tx < width; tx++) {
      const x0 = Math.floor(tx / scale);
      const x1 = Math.min(cw2, Math.ceil((tx + 1) / scale));
      let ink = 0;
      for (let y = y0; y < y1; y++) {
        for (let x = x0; x < x1; x++) ink += maskInk[(cy0 + y) * mw + cx0 + x];
      }
      const area = (y1 - y0) * (x1 - x0);
      const grey = area > 0 ? Math.round(255 * (1 - ink / area)) : 255;
      if (grey < 255) paint(cell, left + tx, top + ty, grey);
    }
  }
  return cell;
}

/** The grey level that parts ink from paper best (Otsu's method); the dark side includes it. */
export function otsuT(hist: ArrayLike<number>): number {
  let total = 0;
  let weighted = 0;
  for (let level = 0; level < 256; level++) {
    total += hist[level];
    weighted += level * hist[level];
  }
  let best = 128;
  let bestSpread = -1;
  let dark = 0;
  let darkWeighted = 0;
  for (let level = 0; level < 256; level++) {
    dark += hist[level];
    darkWeighted += level * hist[level];
    if (!dark) continue;
    if (dark === total) break;
    const between = darkWeighted / dark - (weighted - darkWeighted) / (total - dark);
    const spread = dark * (total - dark) * between * between;
    if (spread > bestSpread) {
      best = level;
      bestSpread = spread;
    }
  }
  return best;
}

export interface InkComponent {
  /** Pixel indexes, in the order visited. */
  pts: number[];
  x0: number;
  x1: number;
  y0: number;
  y1: number;
}

/** Ink that hangs together by its sides, in the order in which a reader meets it. */
export function inkComponents(ink: ArrayLike<number>, zw: number, zh: number): InkComponent[] {
  const seen = new Uint8Array(zw * zh);
  const components: InkComponent[] = [];
  const stack: number[] = [];
  const visit = (pixel: number) => {
    if (!ink[pixel] || seen[pixel]) return;
    seen[pixel] = 1;
    stack.push(pixel);
  };
  for (let seed = 0; seed < seen.length; seed++) {
    visit(seed);
    if (!stack.length) continue;
    const found: InkComponent = { pts: [], x0: zw, x1: 0, y0: zh, y1: 0 };
    for (let pixel = stack.pop(); pixel !== undefined; pixel = stack.pop()) {
      const x = pixel % zw;
      const y = (pixel - x) / zw;
      found.pts.push(pixel);
      found.x0 = Math.min(found.x0, x);
      found.x1 = Math.max(found.x1, x);
      found.y0 = Math.min(found.y0, y);
      found.y1 = Math.max(found.y1, y);
      if (x > 0) visit(pixel - 1);
      if (x < zw - 1) visit(pixel + 1);
      if (y > 0) visit(pixel - zw);
      if (y < zh - 1) visit(pixel + zw);
    }
    components.push(found);
  }
  return components;
}

/** The longest straight run of ink along rows and both diagonals, as a share of the width: near 1 for a rule line. */
export function maxLineRun(ink: ArrayLike<number>, zw: number, zh: number): number {
  let longest = 0;
  const walk = (x: number, y: number, dy: number) => {
    let run = 0;
    for (; x < zw && y >= 0 && y < zh; x++, y += dy) {
      run = ink[y * zw + x] ? run + 1 : 0;
      if (run > longest) longest = run;
    }
  };
  for (let y = 0; y < zh; y++) {
    walk(0, y, 0);
    walk(0, y, 1);
    walk(0, y, -1);
  }
  for (let x = 1; x < zw; x++) {
    walk(x, 0, 1);
    walk(x, zh - 1, -1);
  }
  return longest / Math.max(1, zw);
}

/** Clears specks and flat strokes, which are never part of a printed glyph. */
export function purgeWatermark(ink: Uint8Array, zw: number, zh: number): void {
  for (const { pts, x0, x1, y0, y1 } of inkComponents(ink, zw, zh)) {
    const flat = y1 - y0 < 3 && x1 - x0 >= 11;
    if (pts.length < 5 || flat) for (const pixel of pts) ink[pixel] = 0;
  }
}
