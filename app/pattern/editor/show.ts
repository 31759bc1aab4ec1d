import { editor } from '../state.ts';
import type { PixelData } from '../types.ts';
import {
  beginNewPicture,
  exitPixelMode,
  patternCanvas,
  renderCanvas,
  showEditor,
  updateStats,
} from './canvas.ts';
import { updateColorPanel } from './colours.ts';

/** Makes a pattern that has no picture of its own the current one: a read chart, a pattern of the community. */
export function showPattern(pattern: PixelData): void {
  beginNewPicture();
  exitPixelMode();
  editor.currentMode = 'perler';
  // Without a source picture, a change of the palette converts nothing over this pattern.
  editor.sourceImage = null;
  editor.rawPixelColors = [];
  editor.currentPixelData = pattern;
  editor.currentGridSize = Math.max(pattern.gridW, pattern.gridH);
  editor.highlightedColor = null;
  const canvas = patternCanvas();
  canvas.width = pattern.gridW * pattern.cellSize;
  canvas.height = pattern.gridH * pattern.cellSize;
  renderCanvas(null);
  updateColorPanel();
  updateStats();
  showEditor();
}
