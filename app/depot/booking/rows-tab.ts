/*
 * Draws the form's rows as editable lines and writes each change straight into the row objects.
 * The handlers redraw after the change, so amounts, stock warnings and chips follow from the form
 * anew. The mode decides the last control of a line: the delivery state for stock-in, the stock on
 * hand for stock-out.
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { chip } from '../../shell/controls.ts';
import { beadColour } from '../../shell/dom.ts';
import { onHand } from '../store.ts';
import { openBeadPicker } from './bead-picker.ts';
import { addRow, type BookingForm, changeQuantity, deleteRow, type FormRow, quantityOf } from './form.ts';

const QUICK_AMOUNTS = [500, 1000];

/** Beads and amounts, one line each. */
export function rowsTab(form: BookingForm, refresh: () => void): TemplateResult {
  // Returns a handler and runs nothing yet. Callbacks that receive a bead or an event build one
  // around their argument and call it at once, hence the trailing ().
  const changing = (change: () => void) => () => {
    change();
    refresh();
  };

  const stockLabel = (row: FormRow) => {
    // null stands for no bead or no warehouse; it shows as a dash and is not short. With 28 on
    // hand, 30 is short and 28 is not.
    const stock = row.bead && form.warehouse ? onHand(form.warehouse, row.bead.id) : null;
    const isShort = stock !== null && stock < quantityOf(row);
    return html`<span class=${isShort ? 'soft num bad' : 'soft num'}>库存 ${stock ?? '—'}</span>`;
  };
  const deliveryButton = (row: FormRow) => {
    const change = changing(() => (row.delivered = !row.delivered));
    return chip(row.delivered ? '已到货' : '在途', row.delivered, change);
  };

  // Minus at 1 empties the field, and +500 adds to what is there, so 20 becomes 520.
  const line = (row: FormRow) => html`
    <li class="booking-row">
      <button class="pick" @click=${() => openBeadPicker((bead) => changing(() => (row.bead = bead))())}>
        <span class="bead" style=${beadColour(row.bead?.hex ?? '')}></span>${row.bead?.code ?? '选色'}
      </button>
      <span class="stepper">
        <button aria-label="减" @click=${changing(() => changeQuantity(row, -1))}>−</button>
        <input
          class="num"
          type="number"
          inputmode="numeric"
          min="0"
          placeholder="0"
          aria-label="数量"
          .value=${live(row.amount)}
          @input=${({ target }: Event) => changing(() => (row.amount = (target as HTMLInputElement).value))()}
        >
        <button aria-label="加" @click=${changing(() => changeQuantity(row, 1))}>＋</button>
      </span>
      <button class="delete" aria-label="删除" @click=${changing(() => deleteRow(form, row))}><i class="ico ico-close">×</i></button>
      <span class="more">
        ${QUICK_AMOUNTS.map(
          (amount) => html`
            <button class="chip num" @click=${changing(() => changeQuantity(row, amount))}>+${amount}</button>`,
        )}
        ${form.mode === 'in' ? deliveryButton(row) : stockLabel(row)}
      </span>
    </li>`;

  return html`
    <ul class="list">${form.rows.map(line)}</ul>
    <button class="btn" @click=${changing(() => addRow(form))}><i class="ico ico-plus">+</i> 添加一行</button>`;
}
