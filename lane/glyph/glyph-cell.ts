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
