import type { PixelBox } from './pixel-box.ts';
import type { PixelImage } from './types.ts';

/** Rec. 709 brightness, 0 to 255, of the pixel whose bytes start at `i`: what the lattice and ruler finders look at. */
export function luma709(rgb: Uint8Array, i: number): number {
  return 0.2126 * rgb[i] + 0.7152 * rgb[i + 1] + 0.0722 * rgb[i + 2];
}

/**
 * The brightness, to the nearest whole step or so, wherever the given columns and rows of a picture cross. Both say
 * where they begin in its bytes.
 */
export function lumaWhere(rgb: Uint8Array, columns: Int32Array, rows: Int32Array): Uint8Array {
  const luma = new Uint8Array(columns.length * rows.length);
  let to = 0;
  for (const row of rows) {
    for (let x = 0; x < columns.length; x++) {
      const i = row + columns[x];
      luma[to++] = (54 * rgb[i] + 183 * rgb[i + 1] + 19 * rgb[i + 2] + 128) >> 8;
    }
  }
  return luma;
}

/** BT.601 brightness of one colour, 0 to 255: what the cell features and edge trims look at. */
export function luma601(red: number, green: number, blue: number): number {
  return 0.299 * red + 0.587 * green + 0.114 * blue;
}

/** The BT.601 brightness of a part of a picture, row by row. */
export function lumaIn({ rgb, w }: PixelImage, { x0, x1, y0, y1 }: PixelBox): Float32Array {
  const luma = new Float32Array((x1 - x0 + 1) * (y1 - y0 + 1));
  let to = 0;
  for (let y = y0; y <= y1; y++) {
    for (let i = (y * w + x0) * 3; i <= (y * w + x1) * 3; i += 3) {
      luma[to++] = luma601(rgb[i], rgb[i + 1], rgb[i + 2]);
    }
  }
  return luma;
}
