/*
 * Shows the warehouses as a row of buttons and offers a menu to rename, clear or delete the active
 * one. Every change goes to the store first; its answer is handed to `finish`, which redraws
 * through `onChange` and then says how it went. The menu is opened by `bindWarehouseMenu`, whose
 * listeners sit on the page and so outlast each drawing of the row.
 */
import { html, type TemplateResult } from 'lit-html';
import { myToast } from '../../shell/feedback.ts';
import { actionSheet, askForText, askToConfirm } from '../sheets.ts';
import {
  activeWarehouse,
  addWarehouse,
  clearWarehouse,
  type DepotStore,
  deleteWarehouse,
  readDepot,
  renameWarehouse,
  switchWarehouse,
  type Warehouse,
} from '../store.ts';
import { stockSums } from './stock-list.ts';

/**
 * Counted as string length after trimming, so a character outside the basic plane, such as most
 * emoji, takes two.
 */
const LONGEST_NAME = 12;
const LONG_PRESS_MS = 550;
/** A finger that moves further than this scrolls. */
const STEADY_PX = 10;

/** The warehouses to choose from, and one more to add. `onChange` follows every change of the warehouse shown. */
export function warehouseRow(store: DepotStore, onChange: () => void): TemplateResult {
  const choose = (id: string) => () => {
    // Pressing the active warehouse stores nothing and leaves the chosen series alone.
    if (id !== store.activeWh) finish(switchWarehouse(id), onChange);
  };
  const chip = ({ id, name, beads }: Warehouse) => {
    const { kinds, onHand } = stockSums(beads);
    const isActive = id === store.activeWh;
    return html`
      <button class=${isActive ? 'warehouse on' : 'warehouse'} aria-pressed=${isActive} @click=${choose(id)}>
        <b>${name}</b><span class="soft">${kinds}色 · 在手${onHand}</span>
      </button>`;
  };
  return html`
    <div class="warehouses num">
      ${Object.values(store.warehouses).map(chip)}
      <button class="add" aria-label="新建仓库" @click=${() => askForNew(onChange)}><i class="ico ico-plus">+</i></button>
    </div>`;
}

/** Shows what a change has led to, or says that it couldn't be stored. */
function finish(isStored: boolean, onChange: () => void, message?: string): void {
  // Comes first and after a failure too: the page then shows what is stored, not what was asked
  // for.
  onChange();
  if (!isStored) myToast('保存失败');
  else if (message) myToast(message);
}

function askForNew(onChange: () => void): void {
  // `askForText` has closed its sheet before this runs, so a refused name leaves only the toast.
  const confirm = (text: string) => {
    const name = text.trim();
    if (!name) myToast('名字不能为空');
    else if (name.length > LONGEST_NAME) myToast('最多 12 字');
    else finish(addWarehouse(name), onChange, '已新建');
  };
  askForText({ title: '新建仓库', placeholder: '给仓库取个名字（≤12字）', value: '', confirm });
}

/** What can be done with the active warehouse, whichever was pressed. */
function openWarehouseMenu(onChange: () => void): void {
  const { store } = readDepot();
  const active = activeWarehouse(store);
  // `activeWh` may name no warehouse; then there is nothing to offer.
  if (!active) return;
  // Bound to the id the menu was opened for, not to whichever warehouse is active on confirming.
  const rename = (text: string) => {
    const name = text.trim();
    if (!name || name.length > LONGEST_NAME) myToast('名字 1-12 字');
    else finish(renameWarehouse(active.id, name), onChange);
  };
  const askToDelete = () => {
    // Told before the question is asked. `deleteWarehouse` refuses the last one as well.
    if (Object.keys(store.warehouses).length < 2) {
      myToast('至少保留一个仓库');
      return;
    }
    askToConfirm({
      title: '删除当前仓库',
      text: '库存数据将丢失，无法恢复',
      button: '确认删除',
      isDangerous: true,
      confirm: () => finish(deleteWarehouse(active.id), onChange),
    });
  };
  actionSheet([
    {
      label: '重命名仓库',
      run: () =>
        askForText({ title: '重命名仓库', placeholder: '新名字', value: active.name, confirm: rename }),
    },
    {
      label: '清空当前库存',
      run: () =>
        askToConfirm({
          title: '清空当前仓库',
          text: '把当前仓库所有珠子数量重置为 0？此操作可撤销（重新录入即可）。',
          isDangerous: true,
          confirm: () => finish(clearWarehouse(active.id), onChange, '已清空'),
        }),
    },
    { label: '删除当前仓库', danger: true, run: askToDelete },
  ]);
}

/** A finger that rests on a warehouse opens the menu, as does a right click. */
export function bindWarehouseMenu(page: HTMLElement, onChange: () => void): void {
  // Set only while a press is waiting to become a long one; moves are ignored otherwise.
  let start: { x: number; y: number } | null = null;
  let timer = 0;
  let isOpened = false;
  const stopWaiting = () => {
    clearTimeout(timer);
    start = null;
  };
  const open = () => {
    stopWaiting();
    // Stays true until the next pointerdown, so that the contextmenu and touchend of the same
    // press can tell that the menu is open.
    isOpened = true;
    openWarehouseMenu(onChange);
  };
  // The target may be the name or the figures inside the button, hence `closest`. The button that
  // adds a warehouse has another class and doesn't count.
  const isOnWarehouse = ({ target }: Event) => (target as HTMLElement).closest('.warehouse') !== null;

  page.addEventListener('pointerdown', (event) => {
    isOpened = false;
    // Button 0 is a touch or the main mouse button. The right one is left to contextmenu.
    if (!isOnWarehouse(event) || event.button !== 0) return;
    start = { x: event.clientX, y: event.clientY };
    timer = window.setTimeout(open, LONG_PRESS_MS);
  });
  page.addEventListener('pointermove', ({ clientX, clientY }) => {
    if (!start) return;
    // The larger of the two distances counts: from (100, 100) a move to (108, 105) gives 8 and
    // keeps waiting, one to (111, 100) gives 11 and stops.
    const moved = Math.max(Math.abs(clientX - start.x), Math.abs(clientY - start.y));
    if (moved > STEADY_PX) stopWaiting();
  });
  // A browser sends pointercancel when it takes the gesture over, as for scrolling.
  for (const end of ['pointerup', 'pointercancel']) page.addEventListener(end, stopWaiting);
  page.addEventListener('contextmenu', (event) => {
    if (!isOnWarehouse(event)) return;
    // Before the check below, so the browser's own menu stays away even when the timer has opened
    // ours.
    event.preventDefault();
    // A long touch can bring both the timer and a contextmenu. Whichever comes first opens the
    // menu: `open` stops the timer, and `isOpened` holds this event back.
    if (!isOpened) open();
  });
  // The finger that opened the menu would end in a click beside it, and close it again.
  page.addEventListener('touchend', (event) => {
    if (isOpened && event.cancelable) event.preventDefault();
  });
}
