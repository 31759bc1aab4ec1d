import { paintCell } from '../pattern/draw-over-picture.ts';
import { setCell } from '../pattern/edit.ts';
import type { Bead, Cell, PixelData } from '../pattern/types.ts';
import { patternCanvas, showRecolouring, updateStats } from './canvas.ts';
import { editor, markChanged } from './state.ts';
import { saveSnapshot, undo } from './undo.ts';

/**
 * Every change of the pattern in hand takes this road: undo remembers it, and all screens that show the pattern
 * follow. Several changes are as many steps for undo, and drawn once.
 */
export function edit(...changes: ((pattern: PixelData) => void)[]): void {
  const pattern = editor.currentPixelData;
  if (!pattern) return;
  for (const change of changes) {
    saveSnapshot();
    change(pattern);
    markChanged({ isWork: true });
  }
  showRecolouring();
}

/** A finger's stroke changes cells while it moves, and is one step for undo. */
export const beginStroke = saveSnapshot;

/** What `gridColorsChanged` tells while a finger moves: nothing else has changed than these cells, which all hold this now. */
export interface PaintedCells {
  cells: readonly Cell[];
  bead: Bead | null;
}

/** Puts a bead into cells under the finger, or null to empty them. */
export function paintCells(cells: readonly Cell[], bead: Bead | null): void {
  const pattern = editor.currentPixelData;
  if (!pattern) return;
  for (const [x, y] of cells) {
    if (!setCell(pattern, x, y, bead)) continue;
    markChanged({ isWork: true });
    paintCell(patternCanvas(), pattern, x, y, bead?.hex ?? '#ffffff');
  }
  updateStats();
  const detail: PaintedCells = { cells, bead };
  document.dispatchEvent(new CustomEvent('gridColorsChanged', { detail }));
}

export const endStroke = showRecolouring;

/** Takes back the stroke that has just ended. */
export const cancelStroke = undo;
