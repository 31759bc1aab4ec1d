import { inBodyState, setBodyState } from '../shell/body-state.ts';
import { byId, onPress } from '../shell/dom.ts';
import { services } from '../shell/services.ts';
import { exitPerlerMode } from './leave.ts';

/** Buttons of the top bar and those of the toolbar that do the work. */
const TWINS = {
  auxSaveBtn: 'perlerSaveBtn',
  auxProjBtn: 'projectBtn',
  auxRotBtn: 'projRotateBtn',
  auxMirBtn: 'projMirrorBtn',
  auxZoomOutBtn: 'projScaleBtn',
  auxZoomInBtn: 'projScaleUpBtn',
  auxKeyBtn: 'keystoneBtn',
};

/** Calligraphy settings, where the calligraphy page has the same, and the event at which that page draws anew. */
const CALLIGRAPHY_SETTINGS = [
  ['auxCalliCount', 'calliCount', 'input'],
  ['auxCalliFont', 'calligraphyFont', 'change'],
  ['auxCalliBlank', 'calliBlank', 'change'],
] as const;

type Control = HTMLInputElement | HTMLSelectElement;
const findControl = (id: string) => document.getElementById(id) as Control | null;

function copySetting(from: Control, to: Control): void {
  to.value = from.value;
  if (from instanceof HTMLInputElement && to instanceof HTMLInputElement) to.checked = from.checked;
}

function showCount(): void {
  byId('auxCalliCountVal', HTMLElement).textContent = byId('auxCalliCount', HTMLInputElement).value;
}

function bindCalligraphySettings(): void {
  for (const [id, originalId, event] of CALLIGRAPHY_SETTINGS) {
    const control = findControl(id);
    control?.addEventListener(event, () => {
      showCount();
      const original = findControl(originalId);
      if (!original) return;
      copySetting(control, original);
      original.dispatchEvent(new Event(event, { bubbles: true }));
    });
  }
}

/** Takes the calligraphy page's settings over, before the full screen opens with them. */
function auxCfSyncFromEditor(): void {
  for (const [id, originalId] of CALLIGRAPHY_SETTINGS) {
    const [control, original] = [findControl(id), findControl(originalId)];
    if (control && original) copySetting(original, control);
  }
  showCount();
}

function bindSwatches(row: HTMLElement): void {
  row.addEventListener('click', ({ target }) => {
    if (!(target instanceof HTMLElement) || !target.matches('.calli-swatch')) return;
    for (const swatch of row.children) swatch.classList.toggle('active', swatch === target);
    services.cfLiveRerender?.();
  });
}

export function startSameScreen(): void {
  services.auxCfSyncFromEditor = auxCfSyncFromEditor;
  for (const [button, twin] of Object.entries(TWINS)) onPress(button, () => byId(twin, HTMLElement).click());
  onPress('auxBackBtn', exitPerlerMode);
  onPress('auxPanBtn', () => setBodyState('aux-pan', !inBodyState('aux-pan')));
  bindCalligraphySettings();
  bindSwatches(byId('calliCellSwatches', HTMLElement));
  bindSwatches(byId('calliTextSwatches', HTMLElement));
}
