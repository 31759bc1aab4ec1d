import { inBodyState, isEditing, setBodyState } from './body-state.ts';
import { byId } from './dom.ts';
import { closeLayer, isLayerOpen } from './layers.ts';
import { answerNative } from './native.ts';
import { services } from './services.ts';

/** A page or sheet of the app, open while its element carries a state class. */
export interface Page {
  id?: string;
  /** Closes it where more is to do than to hide it. */
  close?(): void;
  /** For a page with steps of its own: takes one back, and answers whether there was one. */
  back?(): boolean;
  /** A press on a tab closes it. */
  isUnderBar?: boolean;
  /** Where the back key leads on from here; a tab leads elsewhere. */
  afterBack?(): void;
}

let pages: readonly Page[] = [];

function stepBack({ id, back, close, afterBack }: Page): boolean {
  if (back) return back();
  if (!id || !isLayerOpen(id)) return false;
  if (close) close();
  else closeLayer(id);
  afterBack?.();
  return true;
}

export function closePagesUnderBar(): void {
  for (const { id, close } of pages.filter(({ isUnderBar }) => isUnderBar)) {
    if (close) close();
    else if (id) closeLayer(id);
  }
}

const leaveEditor = () => services.exitEditorToHome?.(false);

/** Steps back by one layer, as the back key does. False only on the clean home tab: then the phone leaves the app. */
export function goBack(): boolean {
  try {
    return pages.some(stepBack) || closeEditor() || leaveTab();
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

/** The back key of a phone's browser, and Escape, step back too. With nothing left to close, the next press leaves. */
function followBrowser(): void {
  if (!('CloseWatcher' in window)) return;
  new window.CloseWatcher().onclose = () => {
    if (goBack()) followBrowser();
    else waitForPress();
  };
}

/** Nothing opens before a first press. */
const waitForPress = () => document.addEventListener('click', followBrowser, { once: true });

export function startBackRouter(all: readonly Page[]): void {
  pages = all;
  answerNative('__appHandleBack', goBack);
  waitForPress();
}
