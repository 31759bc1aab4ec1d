import { showsFilterPicture, showsSheet } from '../canvas/fullscreen.ts';
import { byId, findById } from '../shell/dom.ts';
import { updateBeadList } from './bead-list.ts';

const hideButton = (): HTMLElement => byId('perlerHideBtn', HTMLElement);

/** Everything that floats over the picture; what the canvas doesn't need isn't there. */
export function floatingControls(): HTMLElement[] {
  return ['perlerExitBtn', 'perlerToolbar', 'perlerColorPanel', 'fourColorPaletteBar', 'calliLivePanel']
    .map((id) => findById(id, HTMLElement))
    .filter((target) => target !== null);
}

/** Shows all controls, and of the panels the one that belongs to the picture. */
export function showControls(): void {
  setHidden(false);
  const isPattern = !showsSheet() && !showsFilterPicture();
  byId('perlerColorPanel', HTMLElement).classList.toggle('perler-hidden', !isPattern);
  if (isPattern) updateBeadList();
}

/** For each new view: all controls, with the hide button back in its corner. */
export function resetControls(): void {
  showControls();
  hideButton().removeAttribute('style');
}

export const areControlsHidden = (): boolean => hideButton().classList.contains('hidden-state');

/** Hides or shows all controls but the button that does so. */
export function setHidden(hidden: boolean): void {
  for (const target of floatingControls()) target.classList.toggle('perler-hidden', hidden);
  const button = hideButton();
  button.classList.toggle('hidden-state', hidden);
  button.title = hidden ? '显示按钮' : '隐藏按钮';
}
