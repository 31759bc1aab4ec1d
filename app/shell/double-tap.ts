import { SECOND_TAP_MS } from './dom.ts';

/** Fingers that tap twice hardly move; one that goes on to the next button does. */
const NEAR_PX = 24;
const CONTROLS = 'button, a, label, input, select, textarea';

/** A control that was drawn anew is still the same to people. */
const isSame = (control: Element | null, last: Element | null): boolean =>
  control === last || (last?.isConnected === false && control?.textContent === last.textContent);

/**
 * A double tap means what it first touched. Where that opened or closed a page, the second tap would press whatever lies
 * under the finger by then, or close the sheet that has just come up: it is ignored.
 */
export function startDoubleTap(): void {
  let tap = { time: Number.NEGATIVE_INFINITY, x: 0, y: 0, control: null as Element | null };
  let isStray = false;
  const watch = ({ target, timeStamp: time, clientX: x, clientY: y }: PointerEvent) => {
    const control = target instanceof Element ? target.closest(CONTROLS) : null;
    const isSecond = time - tap.time < SECOND_TAP_MS && Math.hypot(x - tap.x, y - tap.y) < NEAR_PX;
    isStray = isSecond && !isSame(control, tap.control);
    tap = { time, x, y, control: isStray ? tap.control : control };
  };
  const ignore = (event: MouseEvent) => {
    const isByFinger = event.isTrusted && event.detail > 0;
    if (!isStray || !isByFinger) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('pointerdown', watch, { capture: true, passive: true });
  addEventListener('click', ignore, { capture: true });
}
