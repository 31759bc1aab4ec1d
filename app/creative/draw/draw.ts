/*
 * Runs the page on which a photo is chosen, given a look and recoloured before it goes to the full
 * screen. Presses change the shared `editor` state through the functions of look.ts, and the page
 * is rendered from that state on opening and on each `lookChanged` while it is open.
 * `startDrawPage` binds the controls once and offers the page to others as
 * `services.openDrawPage`.
 */
import { html, render } from 'lit-html';
import { editor, type FlatKind, type Look } from '../../canvas/state.ts';
import { goBack } from '../../shell/back-router.ts';
import { byId, onPress, showPressed } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, closeOnTapBeside, isLayerOpen, openLayer } from '../../shell/layers.ts';
import { services } from '../../shell/services.ts';
import { exitFilter, pickFilterPicture } from '../filters/load.ts';
import { divideAnew, replaceColour, selectColour, setFourColours, switchLook } from '../filters/look.ts';
import { PRESETS, randomColours } from '../four-colours.ts';
import { CRAYONS, type Paint, STANDARD_PAINTS } from '../paints.ts';
import { copyCanvasTo } from '../preview.ts';
import { enterSameScreen, forgetEntry } from '../same-screen.ts';
import { paintButtons } from './colour-list.ts';
import { startColouring } from './legend.ts';
import { startSliders } from './sliders.ts';

const page = (): HTMLElement => byId('drawPage', HTMLElement);

function openDrawPage(): void {
  openLayer('drawPage');
  renderPage();
}

/** Leaving the page drops the photo; on the way to the full screen it only steps aside. */
export function closeDrawPage(): void {
  forgetEntry();
  closeLayer('drawPage');
  closeLayer('dwPresetMask');
  closeLayer('dwColorMask');
  exitFilter();
}

/**
 * Reads all it shows from `editor`, so it may run at any time and as often as needed.
 */
function renderPage(): void {
  const { look, filterPicture: picture } = editor;
  for (const tab of byId('dwFtabs', HTMLElement).querySelectorAll('button')) {
    showPressed(tab, tab.value === look);
  }
  for (const part of page().querySelectorAll<HTMLElement>('[data-look]')) {
    part.hidden = part.dataset.look !== look;
  }
  // Both lists are kept up to date, also the one whose part of the page is hidden just now.
  render(paintButtons('fourcolor', select('fourcolor')), byId('dwFourCards', HTMLElement));
  render(paintButtons('fill', select('fill')), byId('dwFillColors', HTMLElement));
  byId('dwEmptyCard', HTMLElement).hidden = picture !== null;
  byId('dwPreviewCard', HTMLElement).hidden = picture === null;
  // The next step is to choose a picture, then to enter.
  byId('drawEnterBtn', HTMLElement).className = picture ? 'btn go small' : 'btn';
  if (picture) copyCanvasTo('dwPreviewImg');
}

/**
 * Made for one look, as `paintButtons` passes on just the slot, or null to show all colours.
 */
const select = (look: FlatKind) => (slot: number | null) => void selectColour(look, slot);

/** Asks for another paint in place of the selected one. */
function replaceSelected(look: FlatKind, paints: readonly Paint[]): void {
  // Taken when the list opens, so the chosen paint goes to this slot even if the selection changes
  // meanwhile. Slot 0 is a valid one, hence the comparison with null.
  const slot = editor.flats[look].selected;
  if (slot === null) {
    myToast('请先点击上方色块选中要替换的颜色');
    return;
  }
  const choose = (hex: string) => {
    closeLayer('dwColorMask');
    void replaceColour(look, slot, hex);
  };
  const swatch = ({ name, hex }: Paint) => html`
    <button @click=${() => choose(hex)}><span class="paint" style=${`--c:${hex}`}></span>${name}</button>`;
  const list = byId('dwColorList', HTMLElement);
  // Rendered for each opening, because the buttons carry the look and slot of this call.
  render(paints.map(swatch), list);
  openLayer('dwColorMask');
  // After the opening, since an element that isn't displayed can't be scrolled. Otherwise the list
  // could open where it was left for the other paints.
  list.scrollTop = 0;
}

/**
 * Given colours become the new palette of the look; the fill look passes none. Success is reported
 * only when `divideAnew` says so.
 */
async function regenerate(look: FlatKind, colours?: string[]): Promise<void> {
  if (!editor.filterPicture) myToast('请先选择图片');
  else if (await divideAnew(look, colours)) myToast('已重新生成配色');
}

function bindPresets(): void {
  const choose = ({ name, colours }: (typeof PRESETS)[number]) => {
    byId('dwPresetName', HTMLElement).textContent = name;
    closeLayer('dwPresetMask');
    // Not waited for: the message appears at once, and the page follows with `lookChanged`.
    void setFourColours(colours);
    myToast(`已应用预设：${name}`);
  };
  const option = (preset: (typeof PRESETS)[number]) => html`
    <button class="row" @click=${() => choose(preset)}>
      <b>${preset.name}</b>
      <span class="end">${preset.colours.map((hex) => html`<i class="bead full" style=${`--c:${hex}`}></i>`)}</span>
    </button>`;
  // The presets never change here, so one rendering at the start is enough for every opening.
  render(PRESETS.map(option), byId('dwPresetList', HTMLElement));
  onPress('dwPresetSel', () => openLayer('dwPresetMask'));
}

function enter(): void {
  if (!editor.filterPicture) {
    myToast('请先选择图片并生成');
    return;
  }
  // `startColouring` is handed over, not called: it belongs to the full screen, which may be
  // reached later or not at all.
  enterSameScreen('draw', startColouring);
}

export function startDrawPage(): void {
  services.openDrawPage = openDrawPage;
  // The legend of the full screen listens for the same event. Each of them renders only while its
  // own place is showing.
  document.addEventListener('lookChanged', () => {
    if (isLayerOpen('drawPage')) renderPage();
  });
  onPress('drawPageBack', goBack);
  onPress('drawEnterBtn', enter);
  // One listener serves the whole row of tabs. A press between them has the row as its target and
  // is ignored; a tab's value names its look.
  onPress('dwFtabs', ({ target }) => {
    if (target instanceof HTMLButtonElement) void switchLook(target.value as Look);
  });
  onPress('dwEmptyCard', pickFilterPicture);
  for (const button of ['dwReloadBtn', 'dwLineReload', 'dwBwReload', 'dwFillReload', 'dwOriginalReload']) {
    onPress(button, pickFilterPicture);
  }
  onPress('dwFourSwap', () => replaceSelected('fourcolor', CRAYONS));
  onPress('dwFillSwap', () => replaceSelected('fill', STANDARD_PAINTS));
  // `randomColours` runs inside the handler, so each press gets a new draw.
  onPress('dwRegenBtn', () => regenerate('fourcolor', randomColours()));
  onPress('dwFillRegen', () => regenerate('fill'));
  for (const [mask, cancel] of [
    ['dwPresetMask', 'dwPresetCancel'],
    ['dwColorMask', 'dwColorCancel'],
  ]) {
    closeOnTapBeside(mask);
    onPress(cancel, () => closeLayer(mask));
  }
  bindPresets();
  startSliders();
}
