import { CELL, CELL_PIXELS, cellMedian } from '../../cells/patch.ts';
import type { Rgb } from '../../colour/lab.ts';
import { luma709 } from '../../image/luma.ts';
import type { CellPatch } from '../../image/types.ts';

/** A cell is compared in so many squares along each side: noise and shifts by half a pixel hardly show in their means. */
const SQUARES = 8;
const SIDE = CELL / SQUARES;
/** Cells of one bead and code differ by no more, the sum of their colours' channels and the share of their contrast. */
const SAME_COLOUR = 8;
const SAME_PRINT = 0.15;

interface Look {
  colour: Rgb;
  squares: Float32Array;
  contrast: number;
}

function lookOf(cell: CellPatch): Look {
  const squares = new Float32Array(SQUARES * SQUARES);
  for (let i = 0; i < CELL_PIXELS; i++) {
    const [x, y] = [i % CELL, Math.floor(i / CELL)];
    squares[Math.floor(y / SIDE) * SQUARES + Math.floor(x / SIDE)] += luma709(cell, i * 3) / SIDE ** 2;
  }
  return { colour: cellMedian(cell), squares, contrast: Math.max(...squares) - Math.min(...squares) };
}

function isAlike(a: Look, b: Look): boolean {
  const [red, green, blue] = a.colour;
  const apart = Math.abs(red - b.colour[0]) + Math.abs(green - b.colour[1]) + Math.abs(blue - b.colour[2]);
  if (apart > SAME_COLOUR) return false;
  const most = SAME_PRINT * Math.min(a.contrast, b.contrast);
  return a.squares.every((value, i) => Math.abs(value - b.squares[i]) <= most);
}

/**
 * For each cell the first one that shows the same print on the same colour. A picture saved with loss has no two cells that
 * are equal to the pixel, but only as many kinds of them as the chart has beads.
 */
export function firstsAlike(cells: readonly CellPatch[]): number[] {
  const firsts: { look: Look; at: number }[] = [];
  return cells.map((cell, at) => {
    const look = lookOf(cell);
    const first = firsts.find((other) => isAlike(look, other.look));
    if (!first) firsts.push({ look, at });
    return first?.at ?? at;
  });
}
