import { closePagesUnderBar } from '../back-router.ts';
import { isEditing, setBodyState } from '../body-state.ts';
import { byId } from '../dom.ts';
import { openArea } from '../feedback.ts';
import { closeLayer, openLayer } from '../layers.ts';
import { services } from '../services.ts';

type TabName = 'home' | 'discover' | 'my';

/** Shows a tab at once, whatever page, dialog or picture lies under the bar. */
function switchTab(name: TabName): void {
  try {
    closeEverythingUnderTheBar();
  } catch (error) {
    console.error('[tabs]', error);
  }
  for (const tab of byId('bottomTabBar', HTMLElement).querySelectorAll<HTMLElement>('.tab')) {
    const isOn = tab.dataset.tab === name;
    tab.classList.toggle('on', isOn);
    tab.ariaCurrent = isOn ? 'page' : null;
  }
  setBodyState('home-mode', true);
  setBodyState('home-tab', name === 'home');
  // A picture that was left starts again without correction.
  services.clearKeystoneState?.();
  closeLayer('myDrawingsPage');
  closeLayer('myPage');
  if (name === 'discover') services.openCommunityTab?.();
  if (name === 'home') {
    services.renderMyDrawings?.();
    services.refreshBanner?.();
  }
  if (name === 'my') {
    services.refreshMyPage?.();
    openLayer('myPage');
  }
}

function closeEverythingUnderTheBar(): void {
  closePagesUnderBar();
  if (isEditing()) services.exitEditorToHome?.(true);
}

const PRESSES: Record<string, () => void> = {
  home: () => switchTab('home'),
  depot: () => openArea(services.openDepot),
  discover: () => switchTab('discover'),
  my: () => switchTab('my'),
};

export function startTabs(): void {
  services.resetBottomTab = () => switchTab('home');
  for (const tab of byId('bottomTabBar', HTMLElement).querySelectorAll<HTMLElement>('.tab')) {
    tab.addEventListener('click', () => PRESSES[tab.dataset.tab ?? '']?.());
  }
}
