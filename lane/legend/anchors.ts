import { type CellCodes, countCells } from '../cells/cell-codes.ts';
import { colourDistance, type Rgb } from '../colour/lab.ts';
import { MARD } from '../colour/mard.ts';
import { chromaOf, isNearWhite } from '../colour/shade.ts';
import type { Legend } from './legend.ts';

const MANY = 25;
const APART = 45;

/**
 * Completes the colours measured on a legend's blocks by those of the beads: where print and white rims washed a block
 * out, where none was measured, and for frequent codes of the grid that no colour is near to.
 */
export function fillAnchors(
  legend: Legend,
  blockOf: Record<string, Rgb>,
  codes: CellCodes,
  cells: number,
): void {
  for (const code of Object.keys(legend)) {
    const bead = MARD.get(code);
    if (!bead || isNearWhite(bead)) continue;
    const isWashedOut = blockOf[code] && chromaOf(blockOf[code]) <= 18 && chromaOf(bead) > 25;
    if (!blockOf[code] || isWashedOut) blockOf[code] = bead;
  }
  for (const [code, count] of [...countCells(codes.slice(0, cells))].sort((a, b) => b[1] - a[1])) {
    const bead = MARD.get(code);
    if (count < MANY || blockOf[code] || !bead || isNearWhite(bead)) continue;
    if (Object.values(blockOf).every((colour) => colourDistance(colour, bead) >= APART)) blockOf[code] = bead;
  }
}
