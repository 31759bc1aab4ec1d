import { countBead, uncountBead } from './counts.ts';
import { cellKey } from './draw-over-picture.ts';
import type { Bead, PixelData } from './types.ts';

/**
 * Puts a bead into a slot, or null to empty it, and keeps the counts. Over a pixel picture the slot is painted from
 * then on. False when it already looked so.
 */
export function setCell(pattern: PixelData, gx: number, gy: number, bead: Bead | null): boolean {
  markCell(pattern, gx, gy);
  const old = pattern.pixelColors[gy][gx];
  if (old?.hex === bead?.hex) return false;
  if (old) uncountBead(pattern.colorMap, old);
  if (bead) countBead(pattern.colorMap, bead);
  pattern.pixelColors[gy][gx] = bead;
  return true;
}

/** Has the canvas paint a cell over the pixel picture that it was read from. */
export function markCell(pattern: PixelData, gx: number, gy: number): void {
  pattern.cellMods?.add(cellKey(gx, gy));
}
