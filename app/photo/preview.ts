import { patternCanvas } from '../canvas/canvas.ts';
import { editor } from '../canvas/state.ts';
import { drawBeads } from '../pattern/draw-pattern.ts';
import { inBodyState } from '../shell/body-state.ts';
import { byId } from '../shell/dom.ts';

const MOST_WIDTH = 333;
const MOST_HEIGHT = 300;
/** Below this many layout pixels a cell, beads are drawn as squares. */
const SMALLEST_BEAD = 2.5;

/** Whether a picture is being edited; it may not be a pattern yet. */
export const hasImage = (): boolean => inBodyState('has-canvas') && patternCanvas().width > 0;

/** Draws the pattern as beads; a picture that has no pattern is shown as it lies on the canvas. */
export function drawPreview(): void {
  const preview = byId('phPreviewImg', HTMLCanvasElement);
  const context = preview.getContext('2d');
  if (!context) return;
  const pattern = editor.currentPixelData;
  const canvas = patternCanvas();
  const [columns, rows] = pattern?.cols ? [pattern.cols, pattern.rows] : [canvas.width, canvas.height];
  const side = Math.min(MOST_WIDTH / columns, MOST_HEIGHT / rows);
  preview.style.width = `${columns * side}px`;
  const cellSize = Math.ceil(side * devicePixelRatio);
  Object.assign(preview, { width: columns * cellSize, height: rows * cellSize });
  if (!pattern?.cols) {
    context.drawImage(canvas, 0, 0, preview.width, preview.height);
    return;
  }
  drawBeads(
    context,
    { ...pattern, cellSize },
    { highlight: editor.highlightedColor, showGrid: editor.showGrid, areRound: side >= SMALLEST_BEAD },
  );
}
