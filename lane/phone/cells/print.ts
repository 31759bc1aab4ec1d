import type { Rgb } from '../../colour/lab.ts';
import type { GridGeometry } from '../../geometry/lattice.ts';
import { medianColour, pixelsIn } from '../../image/box-pixels.ts';
import { luma709 } from '../../image/luma.ts';
import type { PixelBox } from '../../image/pixel-box.ts';
import type { PixelImage } from '../../image/types.ts';
import { upperMedian } from '../../math/numeric.ts';

/** A cell of a lattice, or one just outside it. */
export interface Cell {
  column: number;
  row: number;
}

export const cellAt = (i: number, cols: number): Cell => ({ column: i % cols, row: Math.floor(i / cols) });

/** How far the part of a cell that is read reaches from its middle, in cells: grid lines stay outside. */
const READ = 0.39;
const MIDDLE = 0.22;
/** Ink differs that much from the cell's own brightness, and takes at least that share of its middle. */
const CONTRAST = 55;
export const INK = 0.008;

/** A square around a cell's middle; null where nothing of it lies in the picture. */
function boxAround({ w, h }: PixelImage, lattice: GridGeometry, cell: Cell, reach: number): PixelBox | null {
  const { originX, originY, pitchX, pitchY } = lattice;
  const half = reach * Math.min(pitchX, pitchY);
  const [x, y] = [originX + (cell.column + 0.5) * pitchX, originY + (cell.row + 0.5) * pitchY];
  const box = {
    x0: Math.max(0, Math.round(x - half)),
    x1: Math.min(w - 1, Math.round(x + half)),
    y0: Math.max(0, Math.round(y - half)),
    y1: Math.min(h - 1, Math.round(y + half)),
  };
  return box.x1 > box.x0 && box.y1 > box.y0 ? box : null;
}

export const cellBox = (
  image: PixelImage,
  lattice: GridGeometry,
  cell: Cell,
  reach = READ,
): PixelBox | null => boxAround(image, lattice, cell, reach);

/** The colour in the middle of a cell, and the share of pixels there that stand out from it as ink does. */
export interface CellMiddle {
  colour: Rgb;
  ink: number;
}

export function middleOfCell(image: PixelImage, lattice: GridGeometry, cell: Cell): CellMiddle | null {
  const box = boxAround(image, lattice, cell, MIDDLE);
  if (!box) return null;
  const pixels = pixelsIn(image, box);
  const lumas = Array.from(pixels, (pixel) => luma709(image.rgb, 3 * pixel));
  const middle = upperMedian(lumas);
  const ink = lumas.filter((luma) => Math.abs(luma - middle) > CONTRAST).length / lumas.length;
  return { colour: medianColour(image, pixels), ink };
}

/** Whether anything is printed in the middle of a cell. */
export const isPrinted = (image: PixelImage, lattice: GridGeometry, cell: Cell): boolean =>
  (middleOfCell(image, lattice, cell)?.ink ?? 0) >= INK;
