import type { PixelData } from '../pattern/types.ts';
import { beginNewPicture, patternCanvas, setPattern, setPixelMode, showEditor } from './canvas.ts';
import { forgetPattern } from './reset.ts';
import { editor } from './state.ts';

/** Makes a pattern that is not converted from a photo the current one: a pixel picture, a read chart, a shared pattern. */
export function showPattern(pattern: PixelData): void {
  beginNewPicture();
  setPixelMode(pattern.img !== undefined);
  editor.currentMode = 'perler';
  // Without a source picture, a change of the palette converts nothing over this pattern.
  editor.sourceImage = pattern.img ?? null;
  editor.currentGridSize = Math.max(pattern.cols, pattern.rows);
  editor.highlightedColour = null;
  setPattern(pattern);
  showEditor();
}

/**
 * Gives the canvas to a picture that is no pattern, and answers where to draw it. Unlike patterns, which may have one
 * canvas pixel a bead, it is shown smoothly: thin lines would come and go.
 */
export function takeCanvas(
  mode: 'fourcolor' | 'calligraphy' | 'perler',
  { width, height }: { width: number; height: number },
): CanvasRenderingContext2D {
  if (editor.currentPixelData) forgetPattern();
  editor.currentMode = mode;
  editor.sourceImage = null;
  const canvas = patternCanvas();
  canvas.classList.add('smooth');
  // Setting a size clears the canvas, which would flicker under a finger.
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  return canvas.getContext('2d') as CanvasRenderingContext2D;
}
