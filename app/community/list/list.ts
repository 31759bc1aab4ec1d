/*
 * Shows the community library as two columns of cards, either as a tab or as a page of its own.
 * One shared record holds the loading state, the items, the chosen theme and order, and the cards
 * with their places. Opening loads the list once and later draws from that record. Drawing chooses
 * the items, lays them out and then renders the cards near the window; scrolling repeats just that
 * last step, while a new choice or width repeats the layout too.
 */
import { html, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import * as v from 'valibot';
import { assign } from '../../shell/assign.ts';
import { goBack } from '../../shell/back-router.ts';
import { chip } from '../../shell/controls.ts';
import { byId, onChoice, onPress } from '../../shell/dom.ts';
import { communityCall } from '../../shell/gateway.ts';
import { isLayerOpen, openLayer } from '../../shell/layers.ts';
import { listOf } from '../../shell/lenient.ts';
import { services } from '../../shell/services.ts';
import { readRecord } from '../../shell/storage.ts';
import { openDetail } from '../detail/detail.ts';
import { type CommunityItem, readItem, themeLabel } from '../item.ts';
import { openMyUploads } from '../publish/uploads.ts';
import { type Card, chosenItems, layOut, type Sort } from './waterfall.ts';

const BLOCKED = 'zqlt_cml_blocked';

const library = {
  state: 'idle' as 'idle' | 'loading' | 'loaded' | 'failed',
  items: [] as CommunityItem[],
  theme: 'all',
  sort: 'rec' as Sort,
  cards: [] as Card[],
  /** Whether the list is a tab's content, or a page over the home tab. */
  isTab: false,
};

/**
 * A `list` that is no array counts as an empty one, so a reply is refused just when it is no
 * object at all.
 */
const ListReply = v.object({ list: v.fallback(v.array(v.unknown()), []) });

function openList(isTab: boolean): void {
  library.isTab = isTab;
  openLayer('cmlPage');
  // Drawing again on a reopening picks up the width and the blocked authors as they are now.
  if (library.state === 'loaded') draw();
  else void load();
}

/** A tab without its list is empty: the way back leads home. */
export function leaveLibraryTab(): void {
  if (library.isTab) services.resetBottomTab?.();
}

/** A list that failed to load is asked for again when it is next opened. */
async function load(): Promise<void> {
  // A second opening, a press on retry or a returning connection may come while a request is under
  // way; one answer serves them.
  if (library.state === 'loading') return;
  // The state has to change before `say`, which reads it to show the waiting look and the retry
  // button.
  library.state = 'loading';
  say('加载中…');
  const { code, message, data } = await communityCall('list');
  const reply = v.safeParse(ListReply, data);
  if (code === 0 && reply.success) {
    // `readItem` gives null for an entry without an id; those are dropped, since the cards are
    // keyed by id.
    library.items = reply.output.list.map(readItem).filter((item) => item !== null);
    library.state = 'loaded';
    draw();
  } else {
    library.state = 'failed';
    say(message ? `加载失败：${message}` : '加载失败，请稍后重试');
  }
}

/** Says why there are no cards, or makes room for them. */
function say(text: string): void {
  const place = byId('cmlEmpty', HTMLElement);
  place.hidden = text === '';
  place.classList.toggle('waiting', library.state === 'loading');
  byId('cmlState', HTMLElement).textContent = text;
  byId('cmlRetry', HTMLElement).hidden = library.state !== 'failed';
}

function draw(): void {
  const { items, theme, sort } = library;
  drawThemes();
  const chosen = chosenItems(items, theme, sort, readRecord(BLOCKED, listOf(v.string())) ?? []);
  say(chosen.length ? '' : '该分类暂无图纸');
  const fall = byId('cmlFall', HTMLElement);
  const { cards, height } = layOut(chosen, fall.clientWidth);
  // The height is set by hand because the cards far from the window are not in the document and
  // can't stretch the list.
  fall.style.height = `${height}px`;
  library.cards = cards;
  drawCards();
}

function drawThemes(): void {
  // An item without a theme adds nothing here; it is found under `all`. The set keeps the order in
  // which themes first occur.
  const themes = new Set(library.items.flatMap(({ theme }) => theme || []));
  const themeChip = (theme: string, label: string) =>
    chip(label, library.theme === theme, () => choose({ theme }));
  render(
    [themeChip('all', '全部'), ...[...themes].map((theme) => themeChip(theme, themeLabel(theme)))],
    byId('cmlThemes', HTMLElement),
  );
}

function choose(choice: { theme?: string; sort?: Sort }): void {
  assign(library, choice);
  // Back to the top before drawing: `drawCards` picks its cards by the scroll position.
  byId('cmlScroll', HTMLElement).scrollTop = 0;
  draw();
}

/** Draws the cards in the window, and as many above and below it for the finger's next move. */
function drawCards(): void {
  const { scrollTop, clientHeight } = byId('cmlScroll', HTMLElement);
  // With `scrollTop` 1000 and a window of 600, cards that end below 400 and start above 2200 are
  // drawn.
  const isNear = ({ top, bottom }: Card) =>
    bottom > scrollTop - clientHeight && top < scrollTop + 2 * clientHeight;
  render(
    repeat(library.cards.filter(isNear), ({ item }) => item.id, card),
    byId('cmlFall', HTMLElement),
  );
}

/** Without a connection, cards are better empty than full of broken pictures. */
const hide = ({ target }: Event) => {
  (target as HTMLElement).hidden = true;
};

/**
 * The picture's box gets its shape before the picture has loaded, and it must agree with `layOut`:
 * w / h with an address, a square without one.
 */
const card = ({ item, w, h, column, top }: Card) => html`
  <button
    class=${column ? 'pattern right' : 'pattern'}
    style="top:${top}px"
    @click=${() => openDetail(item)}
  >
    <span class="picture" style="aspect-ratio:${item.imgUrl ? w / h : 1}">
      ${item.imgUrl && html`<img src=${item.imgUrl} alt="" @error=${hide}>`}
    </span>
    <b>${item.title || '未命名图纸'}</b>
    <span class="soft num">${w}×${h} · ${themeLabel(item.theme)}</span>
  </button>`;

export function startList(): void {
  services.openCommunity = () => openList(false);
  services.openCommunityTab = () => openList(true);
  onPress('cmlBack', goBack);
  onPress('cmlMyUploadsBtn', () => openMyUploads());
  onPress('cmlRetry', load);
  addEventListener('online', () => {
    if (library.state === 'failed' && isLayerOpen('cmlPage')) void load();
  });
  onChoice('cmlSorts', ({ dataset }) => choose({ sort: dataset.sort as Sort }));
  byId('cmlScroll', HTMLElement).addEventListener('scroll', drawCards, { passive: true });
  // A new width changes the column width, and with it the height and place of the cards.
  window.addEventListener('resize', () => isLayerOpen('cmlPage') && draw());
}
