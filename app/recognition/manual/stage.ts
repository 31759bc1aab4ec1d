import { byId } from '../../shell/dom.ts';
import type { Box } from '../fitted-lattice.ts';
import { type Corner, dragged } from './crop-box.ts';

/** Shows the whole chart as large as its page has room for, and answers its size in layout pixels. */
export function fitStage(stageId: string, { width, height }: { width: number; height: number }): DOMRect {
  const stage = byId(stageId, HTMLElement);
  stage.style.setProperty('--ratio', `${width / height}`);
  return stage.getBoundingClientRect();
}

export function placeBox(cropId: string, { L, R, T, B }: Box): void {
  const stage = byId(cropId, HTMLElement).parentElement as HTMLElement;
  stage.style.setProperty('--box', `${T}% ${100 - R}% ${100 - B}% ${L}%`);
}

interface Use {
  box(): Box;
  /** The finger has brought the box here, holding it at a corner or whole. */
  change(box: Box, corner: Corner | null): void;
}

/** A box over the picture that one finger moves, or pulls at a corner. Others meanwhile do nothing. */
export function bindBox(cropId: string, { box, change }: Use): void {
  const crop = byId(cropId, HTMLElement);
  let grip: { id: number; x: number; y: number; start: Box; corner: Corner | null } | null = null;
  crop.addEventListener('pointerdown', ({ target, pointerId: id, clientX: x, clientY: y }) => {
    if (grip) return;
    const corner = ((target as HTMLElement).dataset.corner ?? null) as Corner | null;
    grip = { id, x, y, start: box(), corner };
    crop.setPointerCapture(id);
  });
  crop.addEventListener('pointermove', ({ pointerId, clientX, clientY }) => {
    if (grip?.id !== pointerId) return;
    const { width, height } = (crop.parentElement as HTMLElement).getBoundingClientRect();
    if (!width || !height) return;
    const right = ((clientX - grip.x) / width) * 100;
    const down = ((clientY - grip.y) / height) * 100;
    change(dragged(grip.start, grip.corner, right, down), grip.corner);
  });
  const letGo = ({ pointerId }: PointerEvent) => {
    if (grip?.id === pointerId) grip = null;
  };
  crop.addEventListener('pointerup', letGo);
  crop.addEventListener('pointercancel', letGo);
}
