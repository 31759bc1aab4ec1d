/*
 * Opens a menu for one colour in stock and carries out what is chosen there: setting its amount,
 * showing its figures or removing it. Each choice opens a further sheet, and changes go through
 * the store, which answers whether they were stored. `onChange` lets the page behind draw itself
 * again.
 */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { byId } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer } from '../../shell/layers.ts';
import { actionSheet, askToConfirm, sheetButtons, showSheet } from '../sheets.ts';
import { readDepot, removeBead, setStock } from '../store.ts';
import type { StockItem } from './stock-list.ts';

/** What can be done with one colour of the active warehouse. */
export function openBeadMenu(item: StockItem, onChange: () => void): void {
  actionSheet([
    { label: '调整库存', run: () => openEdit(item, onChange) },
    { label: '查看明细', run: () => showDetails(item) },
    { label: '删除该色', danger: true, run: () => askToRemove(item, onChange) },
  ]);
}

function openEdit({ id, code, onHand }: StockItem, onChange: () => void): void {
  // The typed number replaces the stock, it isn't added. An empty field gives NaN, which
  // `setStock` keeps as 0, and 10.7 is kept as 10. When storing fails the sheet stays open, so the
  // typed amount isn't lost.
  const save = () => {
    if (!setStock(id, byId('btEditQty', HTMLInputElement).valueAsNumber)) {
      myToast('保存失败');
      return;
    }
    closeLayer('btEditMask');
    onChange();
    myToast('已保存');
  };
  showSheet(
    'btEditMask',
    html`
      <h2>编辑 ${code} 库存</h2>
      <label class="amount">在手量<input id="btEditQty" class="field num" type="number" inputmode="numeric" .value=${live(String(onHand))}></label>
      ${sheetButtons('btEditMask', '保存', save)}`,
  );
}

/**
 * `isLow` was worked out when the list was drawn, while the threshold is read now. Low means
 * strictly below: 300 beads at a threshold of 300 are enough.
 */
function showDetails({ code, onHand, isLow }: StockItem): void {
  const { lowStock } = readDepot().store.thresholds;
  showSheet(
    'btBreakMask',
    html`
      <h2>明细 · ${code}</h2>
      <div class="body num">
        <div class="row">在手量<b class="end">${onHand}</b></div>
        <div class="row">低库存阈值<b class="end">${lowStock}</b></div>
        ${isLow ? html`<p class="state bad"><span class="sign">⚠ </span>低于阈值</p>` : html`<p class="state">库存充足</p>`}
      </div>
      <button class="btn" @click=${() => closeLayer('btBreakMask')}>知道了</button>`,
  );
}

function askToRemove({ id, code }: StockItem, onChange: () => void): void {
  askToConfirm({
    title: '删除该色',
    text: `将把 ${code} 从当前仓库移除？`,
    isDangerous: true,
    confirm: () => {
      const isRemoved = removeBead(id);
      // Runs after a failure too, so the page shows what is really stored.
      onChange();
      myToast(isRemoved ? '已删除' : '删除失败');
    },
  });
}
