import { CREATIVE_PAGES, fullscreen } from '../canvas/fullscreen.ts';
import { setBodyState } from '../shell/body-state.ts';
import { closeLayer } from '../shell/layers.ts';
import { services } from '../shell/services.ts';

/** Grows with each wish to enter and with each page that is left: whoever waited with an older one stays out. */
let wish = 0;

/** Whoever leaves a creative page no longer waits there for the projector. */
export function forgetEntry(): void {
  wish++;
  services.stopWaitingForProjector?.();
}

/**
 * From a creative page to the full screen, by way of the projector, which can take seconds to answer. `prepare` draws
 * the page's picture on the canvas, where another page's may lie.
 */
export function enterSameScreen(page: keyof typeof CREATIVE_PAGES, prepare: () => unknown): void {
  const own = ++wish;
  const enter = async () => {
    if (own !== wish) return;
    await prepare();
    if (own !== wish) return;
    services.dropKeystone?.();
    fullscreen.enteredFrom = page;
    setBodyState('aux-ss', true);
    setBodyState('aux-ss-cf', page === 'cf');
    setBodyState('aux-ss-draw', page === 'draw');
    setBodyState('cf-open', false);
    closeLayer(CREATIVE_PAGES[page]);
    services.openFullscreen?.();
  };
  const ask = services.connectProjector ?? ((proceed: () => void) => proceed());
  ask(() => void enter());
}
