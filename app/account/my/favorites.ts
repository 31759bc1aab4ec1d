/*
 * Keeps the favourite goods in the phone's storage and lists them in a sheet. Each change goes
 * through `changeFavorites`, which stores the new list, tells when that fails and refreshes the
 * figures on the account page.
 */
import { html } from 'lit-html';
import * as v from 'valibot';
import { closeMyOverlay, myToast, openSheet, sheetTitle } from '../../shell/feedback.ts';
import { listOf } from '../../shell/lenient.ts';
import { services } from '../../shell/services.ts';
import { changeRecord, readRecord } from '../../shell/storage.ts';
import { openOutside } from '../outside.ts';

const FAVORITES = 'zqlt_favorites';

const text = v.fallback(v.string(), '');
/**
 * A missing or wrongly typed field becomes an empty text, so one bad field doesn't cost the entry.
 * Fields not named here are kept.
 */
const Favorites = listOf(v.looseObject({ title: text, emoji: text, url: text, price: text }));
type Favorite = v.InferOutput<typeof Favorites>[number];

export const readFavorites = (): Favorite[] => readRecord(FAVORITES, Favorites) ?? [];

/** Stores what `change` leaves of them. */
function changeFavorites(change: (favorites: Favorite[]) => Favorite[]): boolean {
  const isStored = changeRecord(FAVORITES, Favorites, (known) => change(known ?? []));
  if (!isStored) myToast('保存失败，请稍后再试');
  services.refreshMyPage?.();
  return isStored;
}

export const clearFavorites = (): boolean => changeFavorites(() => []);

export function openFavorites(): void {
  const favorites = readFavorites();
  openSheet(html`
    ${sheetTitle('我的收藏', closeMyOverlay)}
    ${
      favorites.length
        ? html`<ul class="body">${favorites.map(row)}</ul>`
        : html`
            <div class="empty">
              <b>还没有收藏的商品</b>
              <span class="soft">在「神器」页点 ❤️ 即可收藏</span>
            </div>`
    }`);
}

function row({ title, emoji, url, price }: Favorite, at: number) {
  const remove = () => {
    // Goes by place, since two favourites may have the same title and link. With three entries and
    // `at` 1, the first and third remain.
    changeFavorites((favorites) => favorites.filter((_, place) => place !== at));
    // Draws the rows anew, because those after the removed one have moved up and need their new
    // places.
    openFavorites();
  };
  return html`
    <li class="row">
      <span>${emoji || '🛍️'}</span>
      <div><b>${title}</b>${price && html`<span class="soft num">¥${price}</span>`}</div>
      <button class="btn quiet end" @click=${() => openOutside(url)}>打开</button>
      <button class="btn quiet" @click=${remove}>移除</button>
    </li>`;
}
