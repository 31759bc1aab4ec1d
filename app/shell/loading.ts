import { byId } from './dom.ts';

const WATCHDOG_MS = 25_000;
let watchdog: ReturnType<typeof setTimeout> | undefined;

/** Covers the whole screen, so that nothing can be pressed, and says what is being done. */
export function showLoading(text: string): void {
  setLoadingText(text);
  byId('loadingOverlay', HTMLDivElement).classList.add('visible');
}

export function setLoadingText(text: string): void {
  byId('loadingText', HTMLElement).textContent = text;
}

export function hideLoading(): void {
  clearTimeout(watchdog);
  byId('loadingOverlay', HTMLDivElement).classList.remove('visible');
}

/** Gives the screen back after a while, whatever becomes of the work that covered it. */
export function setupLoadingTimeout(): void {
  clearTimeout(watchdog);
  watchdog = setTimeout(() => {
    if (!byId('loadingOverlay', HTMLDivElement).classList.contains('visible')) return;
    console.warn('[loading] still covered after 25 s');
    hideLoading();
  }, WATCHDOG_MS);
}
