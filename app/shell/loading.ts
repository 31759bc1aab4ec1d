import { byId } from './dom.ts';
import { closeLayer, isLayerOpen, openLayer } from './layers.ts';

const WATCHDOG_MS = 25_000;
let watchdog: ReturnType<typeof setTimeout> | undefined;

let onLeave: (() => void) | null = null;

/**
 * Covers the whole screen, so that nothing can be pressed, and says what is being done. The back key takes the cover
 * away where `leave` breaks the work off.
 */
export function showLoading(text: string, leave: (() => void) | null = null): void {
  clearTimeout(watchdog);
  onLeave = leave;
  setLoadingText(text);
  openLayer('loadingOverlay');
}

export function setLoadingText(text: string): void {
  byId('loadingText', HTMLElement).textContent = text;
}

/** Shows how far the work is, in per cent; null takes the bar away. */
export function setLoadingBar(percent: number | null): void {
  byId('loadingOverlay', HTMLDivElement).classList.toggle('progress', percent !== null);
  byId('loadingBarFill', HTMLDivElement).style.setProperty('--p', `${(percent ?? 0).toFixed(1)}%`);
}

/** What can't be broken off keeps its cover: the next press would leave the app, and lose the work. */
export function leaveLoading(): void {
  if (!onLeave) return;
  hideLoading();
  onLeave();
}

export function hideLoading(): void {
  clearTimeout(watchdog);
  closeLayer('loadingOverlay');
}

/** Gives the screen back after a while, whatever becomes of the work that covered it. */
export function setupLoadingTimeout(): void {
  clearTimeout(watchdog);
  watchdog = setTimeout(() => {
    if (!isLayerOpen('loadingOverlay')) return;
    console.warn('[loading] still covered after 25 s');
    hideLoading();
  }, WATCHDOG_MS);
}
