import type { PixelData } from '../pattern/types.ts';
import { beginNewPicture, setPattern, setPixelMode, showEditor } from './canvas.ts';
import { editor } from './state.ts';

/** Makes a pattern that is not converted from a photo the current one: a pixel picture, a read chart, a shared pattern. */
export function showPattern(pattern: PixelData): void {
  beginNewPicture();
  setPixelMode(pattern.img !== undefined);
  editor.currentMode = 'perler';
  // Without a source picture, a change of the palette converts nothing over this pattern.
  editor.sourceImage = pattern.img ?? null;
  editor.currentGridSize = Math.max(pattern.gridW, pattern.gridH);
  editor.highlightedColor = null;
  setPattern(pattern);
  showEditor();
}
