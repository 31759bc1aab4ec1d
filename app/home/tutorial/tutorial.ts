import { html, render } from 'lit-html';
import { byId, onPress } from '../../shell/dom.ts';
import { closeLayer, isLayerOpen, openLayer } from '../../shell/layers.ts';
import { services } from '../../shell/services.ts';
import { fetchGuide, type GuideBlock, type GuideModule, knownGuide } from './content.ts';

const ICONS: Record<string, string> = {
  perler: 'ico-blocks',
  pixel: 'ico-picture',
  shufa: 'ico-draft',
  huahua: 'ico-brush',
  gezi: 'ico-grid',
  depot: 'ico-box',
  touying: 'ico-cast',
};

let modules: GuideModule[] = [];
let shownModule = '';

/** Shows at once what is known, and the makers' present guide as soon as it arrives. */
async function openGuide(): Promise<void> {
  openLayer('gdNavPage');
  modules = knownGuide();
  drawGuide();
  const fetched = await fetchGuide();
  if (!fetched) return;
  modules = fetched;
  drawGuide();
}

function drawGuide(): void {
  const card = ({ id, title, sub }: GuideModule) => html`
    <button @click=${() => openModule(id)}><i class="ico ${ICONS[id] ?? 'ico-book'}"></i><b>${title}</b><span class="soft">${sub}</span></button>`;
  render(modules.map(card), byId('gdGrid', HTMLElement));
  if (isLayerOpen('gdDetailPage')) drawModule();
}

function openModule(id: string): void {
  shownModule = id;
  drawModule();
  openLayer('gdDetailPage');
  byId('gdDetailScroll', HTMLElement).scrollTop = 0;
}

function drawModule(): void {
  const module = modules.find(({ id }) => id === shownModule);
  if (!module) return;
  byId('gdDetailTitle', HTMLElement).textContent = module.title;
  render(module.blocks.map(block), byId('gdDetailScroll', HTMLElement));
}

function block({ t, x, src }: GuideBlock) {
  if (t === 'img') return src && html`<img src=${src} alt="">`;
  return x && (t === 'h' ? html`<h2>${x}</h2>` : html`<p>${x}</p>`);
}

export function stepTutorialBack(): boolean {
  const top = ['gdDetailPage', 'gdNavPage'].find(isLayerOpen);
  if (top) closeLayer(top);
  return top !== undefined;
}

export function startTutorial(): void {
  services.openGuide = openGuide;
  onPress('connectCard', openGuide);
  onPress('gdNavBack', stepTutorialBack);
  onPress('gdDetailBack', stepTutorialBack);
}
