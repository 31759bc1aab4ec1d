import type { CellCodes } from '../cells/cell-codes.ts';
import { codeKey } from '../colour/codes.ts';
import type { GridGeometry, PixelImage } from '../image/types.ts';

const MIN_CELLS = 8;
const MIN_KEYS = 3;
const PAPER = 235;

/**
 * A key made of the grid's own counts, for charts that print none. Codes of a few cells are left out, and those on
 * paper: both are misreadings more often than beads. Null when hardly any remain.
 */
export function legendFromGrid(
  { rgb, w, h }: PixelImage,
  { cols, originX, originY, pitchX, pitchY }: GridGeometry,
  codes: CellCodes,
  rows: number,
): Record<string, number> | null {
  const found = new Map<string, { cells: number; sum: [number, number, number] }>();
  for (let i = 0; i < rows * cols; i++) {
    const code = codes[i];
    const x = Math.floor(((i % cols) + 0.5) * pitchX + originX);
    const y = Math.floor((Math.floor(i / cols) + 0.5) * pitchY + originY);
    if (!code || x < 0 || y < 0 || x >= w || y >= h) continue;
    const entry = found.get(code) ?? { cells: 0, sum: [0, 0, 0] };
    found.set(code, entry);
    entry.cells++;
    for (let channel = 0; channel < 3; channel++) entry.sum[channel] += rgb[(y * w + x) * 3 + channel];
  }

  const legend: Record<string, number> = {};
  for (const [code, { cells, sum }] of found) {
    const isPaper = sum.every((channel) => Math.round(channel / cells) > PAPER);
    if (cells < MIN_CELLS || isPaper || !/^[A-H]\d{1,2}$/.test(code)) continue;
    // One code printed in two forms, "H7" and "H07", is counted in the commoner one.
    legend[codeKey(code)] = Math.max(legend[codeKey(code)] ?? 0, cells);
  }
  return Object.keys(legend).length < MIN_KEYS ? null : legend;
}
