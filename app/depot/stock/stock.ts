/*
 * Draws the stock page of the depot from two sources: the stored depot, read anew for each
 * drawing, and `view`, which holds how the page is looked at. Presses change one of the two and
 * then call `refreshDepot`, which renders the whole page again; nothing redraws by itself. The
 * sheets and the booking get `refreshDepot` as their callback, while the warehouse row gets
 * `showWholeWarehouse`, which also drops the series filter. `startStock` has to run before
 * `services.openDepot` leads here.
 */
import { html, render, type TemplateResult } from 'lit-html';
import emptyPicture from '../../look/art/empty.svg';
import { chip } from '../../shell/controls.ts';
import { beadColour, byId, onPress } from '../../shell/dom.ts';
import { openLayer } from '../../shell/layers.ts';
import { services } from '../../shell/services.ts';
import { openBooking } from '../booking/booking.ts';
import { activeWarehouse, type DepotReading, readDepot, shortagesOf } from '../store.ts';
import { troubleNotice } from '../trouble.ts';
import { openBeadMenu } from './bead-menu.ts';
import { openListToBuy } from './list-to-buy.ts';
import { STOCK_ORDERS, type StockItem, type StockOrder, stockBySeries, stockSums } from './stock-list.ts';
import { bindWarehouseMenu, warehouseRow } from './warehouses.ts';

/** How people look at their stock. It lasts until the app ends. */
const view = {
  order: 'code' as StockOrder,
  isGrid: false,
  /** The only series shown; empty for all. */
  series: '',
  folded: new Set<string>(),
};

/**
 * Drawn before the layer opens, so that it comes up with the present stock.
 */
export function openDepot(): void {
  refreshDepot();
  openLayer('btPage');
}

function refreshDepot(): void {
  render(stockPage(readDepot()), byId('btStock', HTMLElement));
}

/** Another warehouse is shown with all its series. */
function showWholeWarehouse(): void {
  // Only the filter is dropped. The order, the grid and the folded series carry over to the other
  // warehouse.
  view.series = '';
  refreshDepot();
}

/**
 * Makes a press handler out of a change to `view`. A change made without it stays invisible until
 * the next drawing.
 */
const changeView = (change: () => void) => () => {
  change();
  refreshDepot();
};

function stockPage(reading: DepotReading): TemplateResult {
  const { store } = reading;
  // Kept apart from `shown`: the toolbar needs every series, or the chips of the others would
  // vanish once one is chosen.
  const all = stockBySeries(store, view.order);
  const shown = view.series ? all.filter(([series]) => series === view.series) : all;
  const active = activeWarehouse(store);
  const { onHand, kinds } = stockSums(active?.beads ?? {});
  // The number of colours that are missing, not of beads.
  const missing = active ? shortagesOf(active).length : 0;
  return html`
    ${troubleNotice(reading)}
    ${warehouseRow(store, showWholeWarehouse)}
    <div class="card figures">
      <div><b>${onHand}</b><span>在手总数</span></div>
      <div><b>${kinds}</b><span>已有色数</span></div>
      <button class=${missing ? 'buy miss' : 'buy'} @click=${() => openListToBuy(refreshDepot)}>
        <b>${missing}</b><span>补豆清单</span>
      </button>
    </div>
    ${toolbar(all.map(([series]) => series))}
    ${shown.length ? shown.map(seriesGroup) : emptyStock}`;
}

const emptyStock = html`
  <div class="empty">
    <img src=${emptyPicture} alt="">
    <b>当前仓库没有库存</b><span class="sign"> · </span><span class="soft">点顶部「补豆入库」把珠子加进来</span>
  </div>`;

function toolbar(letters: string[]): TemplateResult {
  // Pressing the chip that is on goes back to all series. '全部' stands for the empty string, so it
  // is on while no series is chosen.
  const seriesChip = (text: string, series: string) => {
    const isOn = series === view.series;
    return chip(
      text,
      isOn,
      changeView(() => (view.series = isOn ? '' : series)),
    );
  };
  const orders = Object.keys(STOCK_ORDERS) as StockOrder[];
  // Goes round in the order of the keys in `STOCK_ORDERS`: from the last of the three, index 2, (2
  // + 1) % 3 leads back to 0.
  const nextOrder = () => (view.order = orders[(orders.indexOf(view.order) + 1) % orders.length]);
  return html`
    <div class="chips letters">${seriesChip('全部', '')}${letters.map((letter) => seriesChip(letter, letter))}</div>
    <div class="view">
      <button id="btSortBtn" class="btn quiet" @click=${changeView(nextOrder)}>
        排序·${STOCK_ORDERS[view.order].label}
      </button>
      <button id="btViewBtn" class="btn quiet" @click=${changeView(() => (view.isGrid = !view.isGrid))}>
        ${view.isGrid ? '列表' : '网格'}
      </button>
    </div>`;
}

function seriesGroup([series, items]: [string, StockItem[]]): TemplateResult {
  const isFolded = view.folded.has(series);
  // `isFolded` is from the last drawing. That holds because `changeView` draws again after every
  // press.
  const fold = () => (isFolded ? view.folded.delete(series) : view.folded.add(series));
  // A function, so that the rows of a folded series aren't built at all.
  const colours = () =>
    view.isGrid
      ? html`<div class="jars">${items.map(jar)}</div>`
      : html`<ul class="list">${items.map(row)}</ul>`;
  return html`
    <section class="series">
      <button class="section" aria-expanded=${!isFolded} @click=${changeView(fold)}>
        ${series} 系列<small>${items.length}色${isFolded ? ' · 已折叠' : ''}</small>
      </button>
      ${isFolded ? '' : colours()}
    </section>`;
}

const swatch = ({ hex, isLow }: StockItem) => html`
  <span class="swatch"><span class="bead" style=${beadColour(hex)}></span>${isLow ? html`<i class="low">低</i>` : ''}</span>`;

/**
 * The menu gets the item as it was drawn, and each refresh makes new buttons with new items.
 */
const menuButton = (item: StockItem) => html`
  <button class="press more" aria-label="${item.code} 更多" @click=${() => openBeadMenu(item, refreshDepot)}>
    <i class="ico ico-more">⋯</i>
  </button>`;

const row = (item: StockItem) => html`
  <li class="row">
    ${swatch(item)}<b>${item.code}</b><span class="soft num end">在手 ${item.onHand}</span>${menuButton(item)}
  </li>`;

const jar = (item: StockItem) => html`
  <div class="jar">
    ${swatch(item)}<b>${item.code}</b><span class="soft num">在手 ${item.onHand}</span>${menuButton(item)}
  </div>`;

export function startStock(): void {
  services.openDepot = openDepot;
  onPress('btInBtn', () => openBooking('in', refreshDepot));
  onPress('btOutBtn', () => openBooking('out', refreshDepot));
  // Bound once to the container, which stays while `render` replaces what is in it. Binding at
  // every drawing would pile up listeners.
  bindWarehouseMenu(byId('btStock', HTMLElement), showWholeWarehouse);
}
