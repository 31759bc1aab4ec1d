/*
 * Clears what a creation leaves in shared state and on the page: the fields of `editor`, the
 * canvas, the colour list, the figures and the beading session.
 */
import { byId } from '../../shell/dom.ts';
import { services } from '../../shell/services.ts';
import { beadingRun } from '../beading-run.ts';
import { editor } from '../state.ts';
import { patternCanvas } from './canvas.ts';
import { emptyColorPanel } from './colours.ts';

/** Before a new creation: forgets the last one, whichever screens it went through. */
export function __resetPhotoSession(): void {
  Object.assign(editor, {
    sourceImage: null,
    currentPixelData: null,
    rawPixelColors: [],
    highlightedColor: null,
    lastFilterData: null,
    calliState: null,
  });
  // Setting a canvas's size also erases its content.
  Object.assign(patternCanvas(), { width: 0, height: 0 });
  emptyColorPanel();
  for (const id of ['statTotal', 'statColors', 'statSize', 'statSelected']) {
    byId(id, HTMLElement).textContent = '—';
  }
  beadingRun.__beadingSession = null;
  // Skipped as long as no such service is set.
  services.resetRecognition?.();
}
