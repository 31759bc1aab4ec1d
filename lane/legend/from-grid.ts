import type { CellCodes } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import type { GridGeometry } from '../geometry/lattice.ts';
import type { PixelImage } from '../image/types.ts';
import { codeColours } from './scan/grid-colours.ts';

const MIN_CELLS = 8;
const MIN_KEYS = 3;
const PAPER = 235;

/**
 * A key made of the grid's own counts, for charts that print none. Codes of a few cells are left out, and those on
 * paper: both are misreadings more often than beads. Null when hardly any remain.
 */
export function legendFromGrid(
  image: PixelImage,
  loc: GridGeometry,
  codes: CellCodes,
  rows: number,
): Record<string, number> | null {
  const legend: Record<string, number> = {};
  for (const [code, { cells, colour }] of codeColours(image, loc, codes, rows, (printed) => printed)) {
    const isPaper = colour.every((channel) => channel > PAPER);
    if (cells < MIN_CELLS || isPaper || !/^[A-H]\d{1,2}$/.test(code)) continue;
    // One code printed in two forms, "H7" and "H07", is counted in the commoner one.
    legend[codeKey(code)] = Math.max(legend[codeKey(code)] ?? 0, cells);
  }
  return Object.keys(legend).length < MIN_KEYS ? null : legend;
}
