import { inBodyState, isEditing, setBodyState } from './body-state.ts';
import { byId } from './dom.ts';
import { closeLayer, isLayerOpen } from './layers.ts';
import { answerNative } from './native.ts';
import { type Services, services } from './services.ts';

/** Closes the top of its layers and answers true; answers nothing when none of them is open. */
type CloseTop = () => boolean | undefined;

/** The services that close a page; they may want to know that the back key asked for it. */
type Closer = {
  [Name in keyof Services]: Services[Name] extends (fromBack: true) => void ? Name : never;
}[keyof Services];

/** A layer that is open while its element carries a state class. */
function layer(id: string, closer?: Closer, afterwards?: () => void): CloseTop {
  return () => {
    if (!isLayerOpen(id)) return false;
    const close = closer && services[closer];
    if (close) close(true);
    else closeLayer(id);
    afterwards?.();
    return true;
  };
}

const leaveEditor = () => services.exitEditorToHome?.(false);

/** What the back key closes, topmost first. A new screen adds its row. */
const LAYERS: CloseTop[] = [
  layer('colorPickerOverlay'),
  layer('mergeDialog'),
  layer('myOverlay'),
  () => services.__pcHandleBack?.(),
  () => services.__bcHandleBack?.(),
  layer('bdSummary'),
  layer('bdSettingsPage'),
  () => services._bdCloseSheetIfAny?.(),
  layer('bdPage', 'exitBeadingPage'),
  // What runs now can't be broken off; leaving the app would lose it.
  () => isLayerOpen('loadingOverlay'),
  layer('phPickMask'),
  layer('dwPresetMask'),
  layer('dwColorMask'),
  layer('phEditCol', 'phEditClose'),
  layer('photoPage', 'closePhotoPage', leaveEditor),
  layer('ghPage', 'closeGridPage', leaveEditor),
  layer('drawPage', 'closeDrawPage', leaveEditor),
  layer('calligraphyDialog', 'closeCalligraphyPage', () => inBodyState('has-canvas') && leaveEditor()),
  () => services.__btHandleBack?.(),
  () => services.__ptcHandleBack?.(),
  () => services.__gdHandleBack?.(),
  () => services.__cmlHandleBack?.(),
  layer('lgPage', 'backToManualRegion'),
  layer('mrPage', 'backToManualAlign'),
  layer('maPage', 'exitManualFlow'),
  layer('ccAssignMask', 'closeCcAssign'),
  layer('colorCheckPage', 'closeColorCheck'),
  () => services.__rfHandleBack?.(),
  layer('checkGridPage', 'leaveCheckGrid'),
  layer('bpSrcPage', 'closeBpSrcPage'),
  layer('xhsPickPage', 'closeXhsPick'),
  layer('myDrawingsPage', 'hideMyDrawingsPage'),
  closeEditor,
  leaveTab,
];

/** Steps back by one layer. False only on the clean home tab: then the phone leaves the app. */
function __appHandleBack(): boolean {
  try {
    return LAYERS.some((closeTop) => closeTop());
  } catch (error) {
    console.error('[back]', error);
    attempt(() => services.resetBottomTab?.());
    return true;
  }
}

/** A fault in one screen must not let a back press leave the app. */
function attempt(action: () => void): void {
  try {
    action();
  } catch (error) {
    console.error('[back]', error);
  }
}

function closeEditor(): boolean {
  if (!isEditing() && !isLayerOpen('canvasSection')) return false;
  attempt(leaveEditor);
  // Leaving can draw a filter picture again and so open the canvas once more.
  showCleanHome();
  services.resetBottomTab?.();
  return true;
}

function showCleanHome(): void {
  for (const state of ['perler-mode', 'filter-mode', 'has-canvas'] as const) setBodyState(state, false);
  closeLayer('canvasSection');
  for (const part of ['.header', '.app-container', '#canvasSection', '#canvasWrap', '#pixelCanvas']) {
    document.querySelector(part)?.removeAttribute('style');
  }
  byId('uploadArea', HTMLElement).hidden = false;
  byId('controlArea', HTMLElement).hidden = true;
}

function leaveTab(): boolean {
  if (inBodyState('home-tab')) return false;
  services.resetBottomTab?.();
  return true;
}

export function startBackRouter(): void {
  answerNative('__appHandleBack', __appHandleBack);
}
