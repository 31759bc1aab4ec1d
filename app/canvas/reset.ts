import { assign } from '../shell/assign.ts';
import { byId } from '../shell/dom.ts';
import { services } from '../shell/services.ts';
import { beadingRun } from './beading-run.ts';
import { patternCanvas } from './canvas.ts';
import { editor } from './state.ts';

/** When the canvas holds no pattern: no list or figure may tell of the last one. */
export function forgetPattern(): void {
  assign(editor, { currentPixelData: null, rawPixelColors: [], highlightedColour: null });
  for (const id of ['statTotal', 'statColors', 'statSize', 'statSelected']) {
    byId(id, HTMLElement).textContent = '—';
  }
  document.dispatchEvent(new Event('gridColorsChanged'));
}

/** Before a new creation: forgets the last one, whichever screens it went through. */
export function resetPhotoSession(): void {
  services.keepUnsavedWork?.();
  forgetPattern();
  assign(editor, { sourceImage: null, filterPicture: null, sheet: null });
  assign(patternCanvas(), { width: 0, height: 0 });
  beadingRun.session = null;
  services.resetRecognition?.();
}
