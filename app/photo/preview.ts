import { patternCanvas } from '../canvas/canvas.ts';
import { editor } from '../canvas/state.ts';
import { drawSmall } from '../pattern/preview.ts';
import { assign } from '../shell/assign.ts';
import { inBodyState } from '../shell/body-state.ts';
import { byId } from '../shell/dom.ts';

const MOST_WIDTH = 333;
const MOST_HEIGHT = 300;

/** Whether a picture is being edited; it may not be a pattern yet. */
export const hasImage = (): boolean => inBodyState('has-canvas') && patternCanvas().width > 0;

/** Draws the pattern as beads; a picture that has no pattern is shown as it lies on the canvas. */
export function drawPreview(): void {
  const preview = byId('phPreviewImg', HTMLCanvasElement);
  const pattern = editor.currentPixelData;
  const canvas = patternCanvas();
  const [columns, rows] = pattern?.cols ? [pattern.cols, pattern.rows] : [canvas.width, canvas.height];
  const side = Math.min(MOST_WIDTH / columns, MOST_HEIGHT / rows);
  preview.style.width = `${columns * side}px`;
  if (pattern?.cols) {
    drawSmall(preview, pattern, side, { highlight: editor.highlightedColour, showGrid: editor.showGrid });
    return;
  }
  const scale = Math.ceil(side * devicePixelRatio);
  assign(preview, { width: columns * scale, height: rows * scale });
  preview.getContext('2d')?.drawImage(canvas, 0, 0, preview.width, preview.height);
}
