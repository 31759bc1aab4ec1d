import { CELL } from '../cells/patch.ts';
import { boxSize, type PixelBox } from '../image/pixel-box.ts';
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

/** Printed pixels, row by row, 1 for ink, or less where it is pale. */
interface SoftInk {
  ink: ArrayLike<number>;
  w: number;
}

/** A part of some print as the models know single glyphs: 20 pixels long, centred, grey where ink covers a pixel partly. */
export function glyphCell({ ink: print, w }: SoftInk, glyph: PixelBox): CellPatch {
  const cell = whiteCell();
  const size = boxSize(glyph);
  const scale = GLYPH / Math.max(size.w, size.h);
  const { width, height, left, top } = centred(size.w, size.h, scale);
  for (let ty = 0; ty < height; ty++) {
    const y0 = Math.floor(ty / scale);
    const y1 = Math.min(size.h, Math.ceil((ty + 1) / scale));
    for (let tx = 0; tx < width; tx++) {
      const x0 = Math.floor(tx / scale);
      const x1 = Math.min(size.w, Math.ceil((tx + 1) / scale));
      let ink = 0;
      for (let y = y0; y < y1; y++) {
        for (let x = x0; x < x1; x++) ink += print[(glyph.y0 + y) * w + glyph.x0 + x];
      }
      const area = (y1 - y0) * (x1 - x0);
      const grey = area > 0 ? Math.round(255 * (1 - ink / area)) : 255;
      if (grey < 255) paint(cell, left + tx, top + ty, grey);
    }
  }
  return cell;
}
