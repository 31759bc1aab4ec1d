/*
 * Shows the active warehouse's list of missing beads, where each entry can be taken into stock or
 * dropped, and the whole list cleared. The sheet keeps no state of its own: after every change
 * `finish` calls `openListToBuy` again, which reads the depot anew and fills the same sheet.
 */
import { html, type TemplateResult } from 'lit-html';
import { beadColour, onceAtATime } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer } from '../../shell/layers.ts';
import type { DepotBead } from '../beads.ts';
import { askToConfirm, showSheet } from '../sheets.ts';
import {
  activeWarehouse,
  type BeadQuantity,
  clearShortages,
  readDepot,
  receiveShortage,
  removeShortage,
  shortagesOf,
} from '../store.ts';

/** The beads that plans found missing, until they are bought. */
export function openListToBuy(onChange: () => void): void {
  // The store has been changed by the time this runs, since the call that changes it is an
  // argument. The page behind is redrawn first, then the sheet. A success without a `done` text,
  // as after removing an entry, shows no toast; a failure does.
  const finish = (isStored: boolean, done = '', failed = '保存失败') => {
    onChange();
    openListToBuy(onChange);
    const message = isStored ? done : failed;
    if (message) myToast(message);
  };
  const row = ({ id, hex, code, qty }: DepotBead & BeadQuantity) => html`
    <li class="row">
      <span class="bead" style=${beadColour(hex)}></span><b>${code}</b><span class="soft num">缺 ${qty} 粒</span>
      <button class="btn end" @click=${onceAtATime(() => finish(receiveShortage(id), `已入库 +${qty}`, '入库失败'))}>入库</button>
      <button class="btn quiet" @click=${onceAtATime(() => finish(removeShortage(id)))}>删</button>
    </li>`;
  const askToClear = () =>
    askToConfirm({
      title: '清空补豆清单',
      text: '把当前仓库累计的补豆缺口全部清空？',
      isDangerous: true,
      confirm: () => finish(clearShortages()),
    });

  // Without an active warehouse the list counts as empty, and the sheet still opens.
  const active = activeWarehouse(readDepot().store);
  const missing = active ? shortagesOf(active) : [];
  // Beads, not colours: 90 of one and 4 of another make 2 colours and 94 beads.
  const total = missing.reduce((sum, { qty }) => sum + qty, 0);
  const list = html`
    <p class="soft num">共 ${missing.length} 色 · 需补 ${total} 粒</p>
    <ul class="body">${missing.map(row)}</ul>`;
  showSheet(
    'btRpMask',
    html`
      <h2>补豆清单</h2>
      ${missing.length ? list : nothingToBuy}
      <div class="answers">
        ${missing.length ? html`<button class="btn miss" @click=${askToClear}>清空清单</button>` : ''}
        <button class="btn" @click=${() => closeLayer('btRpMask')}>关闭</button>
      </div>`,
  );
}

const nothingToBuy: TemplateResult = html`
  <p class="body">
    还没有记入的补豆<br><span class="soft">在图纸「消耗计算·确认」页点「＋ 记入补豆清单」，缺口会累计到这里</span>
  </p>`;
