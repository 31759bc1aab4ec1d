import { exitPixelMode, patternCanvas, setPixelMode } from '../canvas/canvas.ts';
import { CREATIVE_PAGES, fullscreen, resetView } from '../canvas/fullscreen.ts';
import { editor } from '../canvas/state.ts';
import { inBodyState, setBodyState } from '../shell/body-state.ts';
import { byId, onPress } from '../shell/dom.ts';
import { closeLayer, openLayer } from '../shell/layers.ts';
import { services } from '../shell/services.ts';
import { setHidden } from './panels.ts';

/** Leaves the full screen for the place it was entered from: the editor, or a creative page. */
export function exitFullscreen(): void {
  cancelCalibration();
  leaveView();
  services.endColouring?.();
  setPixelMode(editor.currentPixelData?.img !== undefined);
  resetView();

  const origin = fullscreen.enteredFrom;
  fullscreen.enteredFrom = null;
  if (!origin) return;
  hideEditor();
  setBodyState('filter-mode', false);
  openLayer(CREATIVE_PAGES[origin]);
  if (origin === 'cf') setBodyState('cf-open', true);
  if (origin === 'draw') services.openDrawPage?.();
}

/** The back key's step out of the full screen, with the picture still open; false when there is none. */
export function stepFullscreenBack(): boolean {
  if (!inBodyState('perler-mode')) return false;
  exitFullscreen();
  return true;
}

function cancelCalibration(): void {
  try {
    services.exitKeystoneCalibration?.(false);
  } catch (error) {
    console.warn('[fullscreen]', error);
  }
}

/**
 * Leaves whatever is being edited for the clean home screen and its tab; a caller that selects a tab itself
 * passes true. The pattern and its undo steps stay.
 */
export function exitEditorToHome(skipTabReset = false): void {
  services.keepUnsavedWork?.();
  fullscreen.enteredFrom = null;
  services.clearKeystoneState?.();
  exitPixelMode();
  leaveView();
  resetView();
  services.exitFilter?.();
  setBodyState('filter-mode', false);
  hideEditor();
  editor.currentMode = null;
  services.renderMyDrawings?.();
  if (!skipTabReset) services.resetBottomTab?.();
}

function leaveView(): void {
  for (const state of ['perler-mode', 'aux-ss', 'aux-ss-cf', 'aux-ss-draw', 'aux-pan'] as const) {
    setBodyState(state, false);
  }
  setHidden(false);
  // The style sheet places the canvas again.
  patternCanvas().removeAttribute('style');
  window.CastBridge?.setFullscreen?.(false);
}

function hideEditor(): void {
  setBodyState('has-canvas', false);
  closeLayer('canvasSection');
  byId('uploadArea', HTMLElement).hidden = false;
  byId('controlArea', HTMLElement).hidden = true;
  byId('calliLivePanel', HTMLElement).hidden = true;
}

export function startLeaving(): void {
  services.exitEditorToHome = exitEditorToHome;
  onPress('perlerExitBtn', exitFullscreen);
  onPress('backMainBtn', () => exitEditorToHome());
}
