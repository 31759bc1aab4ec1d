import { withoutFinger } from './dom.ts';

interface Use {
  /** Whether a finger that has moved this far drags; less is trembling. */
  isDrag: (right: number, down: number) => boolean;
  moveTo: (left: number, top: number) => void;
  press: () => void;
}

/** A floating button: a press uses it, a drag moves it out of the way. */
export function bindDragButton(button: HTMLElement, { isDrag, moveTo, press }: Use): void {
  let start: { x: number; y: number; left: number; top: number } | null = null;
  const isDragged = () => button.classList.contains('dragging');

  button.addEventListener('pointerdown', ({ clientX, clientY, pointerId }) => {
    start = { x: clientX, y: clientY, left: button.offsetLeft, top: button.offsetTop };
    button.setPointerCapture(pointerId);
  });
  button.addEventListener('pointermove', ({ clientX, clientY }) => {
    if (!start) return;
    const [right, down] = [clientX - start.x, clientY - start.y];
    if (!isDragged() && !isDrag(right, down)) return;
    button.classList.add('dragging');
    moveTo(start.left + right, start.top + down);
  });
  const release = () => {
    start = null;
    button.classList.remove('dragging');
  };
  button.addEventListener('pointerup', () => {
    const isPress = start && !isDragged();
    release();
    if (isPress) press();
  });
  button.addEventListener('pointercancel', release);
  // A finger's click is of no use: browsers swallow the one that follows a quick drag, and others would land on
  // what the press has opened.
  button.addEventListener('touchend', (event) => event.cancelable && event.preventDefault());
  button.addEventListener('click', withoutFinger(press));
}
