import { closePagesUnderBar } from '../back-router.ts';
import { isEditing, setBodyState } from '../body-state.ts';
import { byId, findById } from '../dom.ts';
import { openArea } from '../feedback.ts';
import { closeLayer } from '../layers.ts';
import { services } from '../services.ts';

export type TabName = 'home' | 'discover' | 'my';

/** Shows a tab at once, whatever page, dialog or picture lies under the bar. */
function switchTab(name: TabName): void {
  try {
    closeEverythingUnderTheBar();
  } catch (error) {
    console.error('[tabs]', error);
  }
  for (const tab of byId('bottomTabBar', HTMLElement).querySelectorAll<HTMLElement>('.tab')) {
    tab.classList.toggle('on', tab.dataset.tab === name);
  }
  setBodyState('home-mode', true);
  setBodyState('home-tab', name === 'home');
  // A picture that was left starts again without correction.
  services.clearKeystoneState?.();
  // Until there is a My page, its tab shows the panels of the home area.
  const myPage = findById('myPage', HTMLElement);
  myPage?.classList.toggle('active', name === 'my');
  (document.querySelector('.app-container') as HTMLElement).hidden = name === 'my' && myPage !== null;

  if (name === 'discover') (services.cmlOpenAsTab ?? services.showMyDrawingsPage)?.();
  else {
    closeLayer('myDrawingsPage');
    services.cmlCloseStack?.();
  }
  if (name === 'home') {
    services.renderMyDrawings?.();
    services.refreshBanner?.();
  }
  if (name === 'my') services.initMyPage?.();
}

function closeEverythingUnderTheBar(): void {
  closePagesUnderBar();
  if (isEditing()) services.exitEditorToHome?.(true);
}

const PRESSES: Record<string, () => void> = {
  home: () => switchTab('home'),
  depot: () => openArea(services.openBeanDepot),
  discover: () => switchTab('discover'),
  my: () => switchTab('my'),
};

export function startTabs(): void {
  services.switchTab = switchTab;
  services.resetBottomTab = () => switchTab('home');
  for (const tab of byId('bottomTabBar', HTMLElement).querySelectorAll<HTMLElement>('.tab')) {
    tab.addEventListener('click', () => PRESSES[tab.dataset.tab ?? '']?.());
  }
}
