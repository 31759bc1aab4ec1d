import { editor } from '../state.ts';
import type { PixelData } from '../types.ts';
import { beginNewPicture, exitPixelMode, setPattern, showEditor } from './canvas.ts';

/** Makes a pattern that has no picture of its own the current one: a read chart, a pattern of the community. */
export function showPattern(pattern: PixelData): void {
  beginNewPicture();
  exitPixelMode();
  editor.currentMode = 'perler';
  // Without a source picture, a change of the palette converts nothing over this pattern.
  editor.sourceImage = null;
  editor.currentGridSize = Math.max(pattern.gridW, pattern.gridH);
  editor.highlightedColor = null;
  setPattern(pattern);
  showEditor();
}
