import { patternCanvas } from '../canvas/canvas.ts';
import type { PaintedCells } from '../canvas/edit.ts';
import { editor } from '../canvas/state.ts';
import { drawSmall, drawSmallCells } from '../pattern/preview.ts';
import { assign } from '../shell/assign.ts';
import { inBodyState } from '../shell/body-state.ts';
import { byId } from '../shell/dom.ts';

const MOST_WIDTH = 333;
const MOST_HEIGHT = 300;

/** Whether a picture is being edited; it may not be a pattern yet. */
export const hasImage = (): boolean => inBodyState('has-canvas') && patternCanvas().width > 0;

const cellSide = (columns: number, rows: number): number =>
  Math.min(MOST_WIDTH / columns, MOST_HEIGHT / rows);

/** Draws the pattern as beads; a picture that has no pattern is shown as it lies on the canvas. */
export function drawPreview(): void {
  const preview = byId('phPreviewImg', HTMLCanvasElement);
  const pattern = editor.currentPixelData;
  const canvas = patternCanvas();
  const [columns, rows] = pattern?.cols ? [pattern.cols, pattern.rows] : [canvas.width, canvas.height];
  const side = cellSide(columns, rows);
  preview.style.width = `${columns * side}px`;
  if (pattern?.cols) {
    drawSmall(preview, pattern, side, { highlight: editor.highlightedColour, showGrid: editor.showGrid });
    return;
  }
  const scale = Math.ceil(side * devicePixelRatio);
  assign(preview, { width: columns * scale, height: rows * scale });
  preview.getContext('2d')?.drawImage(canvas, 0, 0, preview.width, preview.height);
}

/** Follows a finger that paints: drawn whole at each of its moves, a large pattern would lag behind. */
export function drawPainted(painted: PaintedCells): void {
  const pattern = editor.currentPixelData;
  if (!pattern) return;
  drawSmallCells(byId('phPreviewImg', HTMLCanvasElement), pattern, cellSide(pattern.cols, pattern.rows), {
    ...painted,
    highlight: editor.highlightedColour,
  });
}
