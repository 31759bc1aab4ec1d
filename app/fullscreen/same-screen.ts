import { inBodyState, setBodyState } from '../shell/body-state.ts';
import { byId, onPress } from '../shell/dom.ts';
import { exitFullscreen } from './leave.ts';

/** Buttons of the top bar and those of the toolbar that do the work. */
const TWINS = {
  auxProjBtn: 'projectBtn',
  auxRotBtn: 'projRotateBtn',
  auxMirBtn: 'projMirrorBtn',
  auxZoomOutBtn: 'projScaleBtn',
  auxZoomInBtn: 'projScaleUpBtn',
  auxKeyBtn: 'keystoneBtn',
};

export function startSameScreen(): void {
  for (const [button, twin] of Object.entries(TWINS)) onPress(button, () => byId(twin, HTMLElement).click());
  onPress('auxBackBtn', exitFullscreen);
  onPress('auxPanBtn', () => setBodyState('aux-pan', !inBodyState('aux-pan')));
}
