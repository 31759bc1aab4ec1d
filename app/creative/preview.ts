import { patternCanvas } from '../canvas/canvas.ts';
import { assign } from '../shell/assign.ts';
import { byId } from '../shell/dom.ts';

/** Shows what lies on the canvas on a creative page. */
export function copyCanvasTo(id: string): void {
  const { width, height } = patternCanvas();
  const preview = byId(id, HTMLCanvasElement);
  assign(preview, { width, height });
  if (width && height) preview.getContext('2d')?.drawImage(patternCanvas(), 0, 0);
}
