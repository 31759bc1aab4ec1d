/*
 * Connects the drawings to the app: puts their saving functions into services for other parts to
 * call, then starts the strip and the page.
 */
import { assign } from '../shell/assign.ts';
import { services } from '../shell/services.ts';
import { prepareBeadingSave, saveBeadingState } from './beading-save.ts';
import { startDrawingsPage } from './page.ts';
import { keepUnsavedWork } from './save.ts';
import { startDrawingsStrip } from './strip.ts';

export function startDrawings(): void {
  assign(services, { prepareBeadingSave, saveBeadingState, keepUnsavedWork });
  // Phones end apps that have left the screen without a word.
  document.addEventListener('visibilitychange', () => {
    // The event also comes on return, when nothing needs saving.
    if (document.hidden) keepUnsavedWork();
  });
  startDrawingsStrip();
  startDrawingsPage();
}
