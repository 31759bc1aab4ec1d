import { beadingRun } from '../canvas/beading-run.ts';
import { isLayerOpen } from '../shell/layers.ts';
import { services } from '../shell/services.ts';
import { isBegun } from './flow.ts';
import { collectProgress, guideState } from './session.ts';

export function saveProgress(): void {
  services.saveBeadingState?.(collectProgress(guideState));
}

/** Nobody is asked on the way out, so what has been beaded is saved. A look at a new pattern leaves no drawing behind. */
export function keepProgress(): void {
  if (beadingRun.bdDrawingTs !== null || isBegun(guideState)) saveProgress();
}

/** Phones end apps that have left the screen without a word. */
export function startKeepingProgress(): void {
  document.addEventListener('visibilitychange', () => {
    if (document.hidden && isLayerOpen('bdPage')) keepProgress();
  });
}
