/*
 * Casts the pattern canvas through the native CastBridge: the buttons start and stop it, and a
 * timer hands over a fresh picture every second while isCastStarted is set.
 */
import { byId, onPress } from '../../shell/dom.ts';
import { encodePicture } from '../../shell/picture.ts';

const FRAME_EVERY_MS = 1000;

let isCastStarted = false;

/**
 * Flag, button and bar change together here, so they can't disagree.
 */
function showCast(started: boolean, label: string): void {
  isCastStarted = started;
  const button = byId('castBtn', HTMLButtonElement);
  button.textContent = label;
  button.classList.toggle('miss', started);
  byId('castBar', HTMLElement).hidden = !started;
}

function stop(label: string): void {
  window.CastBridge?.stopCasting?.();
  showCast(false, label);
}

function start(): void {
  const address = window.CastBridge?.startCasting?.();
  // Without an address nothing changes, and the button can be pressed again.
  if (!address) return;
  showCast(true, '停止');
  byId('castAddress', HTMLElement).textContent = address;
}

function handOverFrame(): void {
  const frame = isCastStarted && encodePicture(byId('pixelCanvas', HTMLCanvasElement));
  if (frame) window.CastBridge?.updateFrame?.(frame);
}

/** Shows the canvas in the browser of another screen, through a small server that the phone opens. */
export function startCast(): void {
  onPress('castBtn', () => (isCastStarted ? stop('投屏') : start()));
  onPress('castStopBtn', () => stop('📺 投屏'));
  // The timer is never cleared; while nothing is cast, a tick ends before encoding anything.
  setInterval(handOverFrame, FRAME_EVERY_MS);
}
