import type { GridGeometry } from '../../geometry/lattice.ts';
import { luma709 } from '../../image/luma.ts';
import type { PixelImage } from '../../image/types.ts';
import { type Cell, isPrinted } from './print.ts';

const SIDE = 8;
/** The outer parts of a cell may show its lines. */
const INSET = 0.16;
const ALIKE = 0.8;
const FEWEST = 12;

/** What a cell shows in a few pixels, whatever its brightness and contrast; the sum of their squares is 1. */
export type Look = Float32Array;

function lookOf({ rgb, w, h }: PixelImage, lattice: GridGeometry, { column, row }: Cell): Look {
  const { originX, originY, pitchX, pitchY } = lattice;
  const look = new Float32Array(SIDE * SIDE);
  const edge = (origin: number, pitch: number, cell: number, part: number, size: number) =>
    Math.max(
      0,
      Math.min(size - 1, Math.round(origin + pitch * (cell + INSET + ((1 - 2 * INSET) * part) / SIDE))),
    );
  for (let y = 0; y < SIDE; y++) {
    const [y0, y1] = [edge(originY, pitchY, row, y, h), edge(originY, pitchY, row, y + 1, h)];
    for (let x = 0; x < SIDE; x++) {
      const [x0, x1] = [edge(originX, pitchX, column, x, w), edge(originX, pitchX, column, x + 1, w)];
      let sum = 0;
      for (let j = y0; j <= y1; j++) for (let i = x0; i <= x1; i++) sum += luma709(rgb, (j * w + i) * 3);
      look[y * SIDE + x] = sum / ((x1 - x0 + 1) * (y1 - y0 + 1));
    }
  }
  return unit(look);
}

function unit(values: Float32Array): Look {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  const length = Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0)) || 1;
  return values.map((value) => (value - mean) / length);
}

const likeness = (a: Look, b: Look): number => a.reduce((sum, value, i) => sum + value * b[i], 0);

/**
 * The dot or cross with which some charts mark empty cells: all look the same there. Null where the given cells, in which no
 * code was read, show no such mark. Numbers of one ruler look alike, too: their cells mustn't be among them.
 */
export function findMark(image: PixelImage, lattice: GridGeometry, cells: readonly Cell[]): Look | null {
  const looks = cells
    .filter((cell) => isPrinted(image, lattice, cell))
    .map((cell) => lookOf(image, lattice, cell));
  if (looks.length < FEWEST) return null;
  const mean = unit(looks[0].map((_, i) => looks.reduce((sum, look) => sum + look[i], 0)));
  const alike = looks.filter((look) => likeness(look, mean) >= ALIKE).length;
  return alike >= Math.max(FEWEST, looks.length / 2) ? mean : null;
}

/** Whether anything but the mark of empty cells is printed in the middle of a cell. */
export const isWritten = (image: PixelImage, lattice: GridGeometry, cell: Cell, mark: Look | null): boolean =>
  isPrinted(image, lattice, cell) && !(mark && likeness(lookOf(image, lattice, cell), mark) >= ALIKE);
