import type { Bead, ColorEntry, PixelData } from '../pattern/types.ts';
import { services } from '../shell/services.ts';
import { showRecolouring } from './canvas.ts';
import { editor } from './state.ts';

interface UndoSnapshot {
  grid: (Bead | null)[][];
  colorMap: ColorEntry[];
  reviewedBlank?: Set<number>;
}

const MAX_UNDO = 50;

/** Snapshots of one pattern, oldest first. */
const undoStack: UndoSnapshot[] = [];
let stackOwner: PixelData | null = null;

/** Every new pattern is a new record, and the snapshots of the last one must never reach it. */
function currentPattern(): PixelData | null {
  if (stackOwner !== editor.currentPixelData) {
    stackOwner = editor.currentPixelData;
    undoStack.length = 0;
  }
  return stackOwner;
}

/** Call it before a change: once for a whole stroke, merge or replacement, never for each cell. */
export function saveSnapshot(): void {
  const pattern = currentPattern();
  if (!pattern) return;
  undoStack.push({
    grid: pattern.pixelColors.map((row) => [...row]),
    colorMap: [...pattern.colorMap.values()].map((entry) => ({ ...entry })),
    ...(pattern.reviewedBlank && { reviewedBlank: new Set(pattern.reviewedBlank) }),
  });
  if (undoStack.length > MAX_UNDO) undoStack.shift();
}

export function canUndo(): boolean {
  return currentPattern() !== null && undoStack.length > 0;
}

/** Takes the pattern back to the newest snapshot. */
export function undo(): void {
  const pattern = currentPattern();
  const snapshot = undoStack.pop();
  if (!pattern || !snapshot || !hasShapeOf(snapshot, pattern)) return;
  // In place, for everyone who holds the rows or the map.
  pattern.pixelColors.forEach((row, gy) => void row.splice(0, row.length, ...snapshot.grid[gy]));
  pattern.colorMap.clear();
  for (const entry of snapshot.colorMap) pattern.colorMap.set(entry.hex, entry);
  if (snapshot.reviewedBlank) pattern.reviewedBlank = snapshot.reviewedBlank;
  showRecolouring();
  if (pattern.reviewedBlank) services.refreshColorCheck?.();
}

const hasShapeOf = ({ grid }: UndoSnapshot, { pixelColors }: PixelData): boolean =>
  grid.length === pixelColors.length && grid.every((row, gy) => row.length === pixelColors[gy].length);
