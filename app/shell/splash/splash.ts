import { byId } from '../dom.ts';
import { services } from '../services.ts';

const SECONDS = 3;
/** The splash goes by then even when the countdown has stalled. */
const LONGEST_MS = 5000;
const FADED_AFTER_MS = 520;

/** Covers the start for three seconds, in which the home screen gets its banners. */
export function startSplash(): void {
  const splash = byId('zqSplash', HTMLElement);
  const skip = byId('zqSpSkip', HTMLElement);
  let left = SECONDS;
  const ticking = setInterval(() => {
    left--;
    skip.textContent = `跳过 ${left}`;
    if (left === 0) close();
  }, 1000);
  const limit = setTimeout(close, LONGEST_MS);
  skip.addEventListener('click', close, { once: true });

  function close(): void {
    clearInterval(ticking);
    clearTimeout(limit);
    services.refreshBanner?.();
    splash.classList.add('zq-sp-hide');
    setTimeout(() => splash.remove(), FADED_AFTER_MS);
  }
}
