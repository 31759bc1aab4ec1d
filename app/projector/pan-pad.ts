/*
 * Moves the full-screen picture with four arrow buttons and a reset. Each step goes through one
 * function, which keeps the pan within one window size either way, shifts the keystone corners by
 * the same distance, stores the pan and then has the transform applied. The pan lives in the
 * shared full-screen state, so a step starts from wherever the last one ended.
 */
import { fullscreen } from '../canvas/fullscreen.ts';
import { assign } from '../shell/assign.ts';
import { clamp } from '../shell/clamp.ts';
import { byId, onPress, withoutFinger } from '../shell/dom.ts';
import { services } from '../shell/services.ts';
import { savePan, syncKeystoneCornersWithPan } from './keystone/keystone.ts';

const REPEAT_MS = 60;

/** Pixels a step, so that a press is felt on every screen. */
const panStep = (windowWidth: number): number => Math.max(12, Math.round(windowWidth * 0.02));

function panTo(x: number, y: number): void {
  const within = (value: number, most: number) => clamp(value, -most, most);
  const [panX, panY] = [within(x, innerWidth), within(y, innerHeight)];
  // Must run before the new pan is assigned, since the shift is the clamped pan less the old one.
  // In a window 1000 pixels wide, a step of 20 from 990 ends at 1000, and the corners move by 10.
  syncKeystoneCornersWithPan(panX - fullscreen.panX, panY - fullscreen.panY);
  assign(fullscreen, { panX, panY });
  savePan();
  services.applyTransform?.();
}

/** Steps at once and on while the button is held. */
function bindPanButton(id: string, right: number, down: number): void {
  const button = byId(id, HTMLElement);
  let repetition: ReturnType<typeof setInterval> | undefined;
  const step = () => {
    const length = panStep(innerWidth);
    panTo(fullscreen.panX + right * length, fullscreen.panY + down * length);
  };
  button.addEventListener('pointerdown', (event) => {
    event.preventDefault();
    // A finger holds on to what it has touched: let go, or leaving the button goes unnoticed.
    const touched = event.target as HTMLElement;
    if (touched.hasPointerCapture(event.pointerId)) touched.releasePointerCapture(event.pointerId);
    // A second finger would otherwise overwrite the timer's id, and the first timer would run on.
    clearInterval(repetition);
    button.classList.add('active');
    step();
    repetition = setInterval(step, REPEAT_MS);
  });
  for (const end of ['pointerup', 'pointerleave', 'pointercancel']) {
    button.addEventListener(end, () => {
      clearInterval(repetition);
      button.classList.remove('active');
    });
  }
  button.addEventListener('click', withoutFinger(step));
}

export function startPanPad(): void {
  bindPanButton('panUp', 0, -1);
  bindPanButton('panDown', 0, 1);
  bindPanButton('panLeft', -1, 0);
  bindPanButton('panRight', 1, 0);
  onPress('panReset', () => panTo(0, 0));
}
