import type { PixelData } from '../pattern/types.ts';
import { services } from '../shell/services.ts';
import { showRecolouring } from './canvas.ts';
import { editor } from './state.ts';

const MAX_UNDO = 50;

/** Each brings back what was there before a change, oldest first. */
const undoStack: (() => void)[] = [];
let stackOwner: PixelData | null = null;

/** Another picture's pattern is a new record, and the steps of the last one must never reach it. */
function currentPattern(): PixelData | null {
  if (stackOwner !== editor.currentPixelData) {
    stackOwner = editor.currentPixelData;
    undoStack.length = 0;
  }
  return stackOwner;
}

function remember(takeBack: () => void): void {
  undoStack.push(takeBack);
  if (undoStack.length > MAX_UNDO) undoStack.shift();
}

/** Call it before a change: once for a whole stroke, merge or replacement, never for each cell. */
export function saveSnapshot(): void {
  const pattern = currentPattern();
  if (!pattern) return;
  const { version } = editor;
  const grid = pattern.pixelColors.map((row) => [...row]);
  const colorMap = [...pattern.colorMap.values()].map((entry) => ({ ...entry }));
  const reviewedBlank = pattern.reviewedBlank && new Set(pattern.reviewedBlank);
  remember(() => {
    // In place, for everyone who holds the rows or the map.
    pattern.pixelColors.forEach((row, gy) => void row.splice(0, row.length, ...grid[gy]));
    pattern.colorMap.clear();
    for (const entry of colorMap) pattern.colorMap.set(entry.hex, entry);
    if (reviewedBlank) pattern.reviewedBlank = reviewedBlank;
    editor.version = version;
    showRecolouring();
    services.refreshColourCheck?.();
  });
}

/** When the same picture gets another pattern: undo leads back to `last`, and on to its own steps. */
export function keepStepsOf(last: PixelData, takeBack: () => void): void {
  if (stackOwner !== last) undoStack.length = 0;
  remember(takeBack);
  stackOwner = editor.currentPixelData;
}

export function canUndo(): boolean {
  return currentPattern() !== null && undoStack.length > 0;
}

/** Takes the pattern back by one step. */
export function undo(): void {
  if (!canUndo()) return;
  undoStack.pop()?.();
  stackOwner = editor.currentPixelData;
}
