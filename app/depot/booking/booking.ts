/*
 * Runs the two pages that book beads into and out of the active warehouse. The open page has one
 * `form`, which the tabs change in place before they call `refresh` to render the page anew.
 * `book` passes its contents to the store; once that succeeds, `finish` marks the form and closes
 * the page after a moment. `openBooking` has to come first, as without a form there is nothing to
 * render.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import emptyPicture from '../../look/art/empty.svg';
import { chip } from '../../shell/controls.ts';
import { byId } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { getBead } from '../beads.ts';
import { askToConfirm } from '../sheets.ts';
import { activeWarehouse, addStock, allocate, type Deficit, readDepot } from '../store.ts';
import { type BookingForm, bookable, isFilledIn, type Mode, newForm, type Tab } from './form.ts';
import { pasteTab, takeText } from './paste-tab.ts';
import { rowsTab } from './rows-tab.ts';

const CLOSES_AFTER_MS = 600;

const PAGES = {
  in: {
    id: 'btInPage',
    title: '补豆入库',
    confirm: '确认入库',
    notePlaceholder: '如：618 囤货 / 第 2 批补货',
    tabs: { batch: '批量', manual: '手动', import: '导入', kit: '套装' },
    icon: '📦',
    soon: '该入口后续版本开放',
  },
  out: {
    id: 'btOutPage',
    title: '手动出库',
    confirm: '确认出库',
    notePlaceholder: '如：拼某图纸消耗 / 借出',
    tabs: { batch: '批量', manual: '手动', import: '导入' },
    icon: '📤',
    soon: '导入出库后续版本开放',
  },
} as const;

/**
 * Null while no page is open. `refresh` and the timer in `finish` rely on this.
 */
let form: BookingForm | null = null;
let onClosed = () => {};
/** Long lists that were left unbooked, perhaps by a wrong press. */
const left: Record<Mode, BookingForm | null> = { in: null, out: null };

/** Opens the page that takes beads in or out, as it was left. `afterwards` runs when it closes. */
export function openBooking(mode: Mode, afterwards: () => void): void {
  const warehouse = activeWarehouse(readDepot().store);
  // A form that was left may date from another warehouse, so the one active now replaces it.
  form = { ...(left[mode] ?? newForm(mode, warehouse)), warehouse };
  onClosed = afterwards;
  refresh();
  openLayer(PAGES[mode].id);
}

export function closeBooking(): void {
  if (form) {
    closeLayer(PAGES[form.mode].id);
    // Booked or empty forms are dropped, so the next opening in this mode starts with a new one.
    // The other mode keeps its own.
    left[form.mode] = !form.isBooked && isFilledIn(form) ? form : null;
  }
  form = null;
  onClosed();
}

function refresh(): void {
  if (form) render(bookingPage(form), byId(PAGES[form.mode].id, HTMLElement));
}

function bookingPage(form: BookingForm): TemplateResult {
  const page = PAGES[form.mode];
  // Only these two tabs have contents to book; the others show a notice and no confirm button.
  const isOpen = form.tab === 'batch' || form.tab === 'manual';
  const tab = ([name, text]: [string, string]) =>
    chip(text, name === form.tab, () => chooseTab(form, name as Tab));
  return html`
    <header class="topbar">
      <button class="back" aria-label="返回" @click=${closeBooking}><i class="ico ico-back">‹</i></button>
      <h1>${page.title}</h1>
      <span class="soft">仓库：${form.warehouse?.name}</span>
    </header>
    <div class="scroll">
      <div class="chips">${Object.entries(page.tabs).map(tab)}</div>
      ${isOpen ? openTab(form) : closedTab(form)}
    </div>
    ${
      isOpen
        ? html`
          <footer class="foot">
            <button class="btn go" ?disabled=${form.isBooked} @click=${() => book(form)}>
              ${page.confirm}
            </button>
          </footer>`
        : ''
    }`;
}

function chooseTab(form: BookingForm, tab: Tab): void {
  form.tab = tab;
  if (tab === 'import' || tab === 'kit') myToast(PAGES[form.mode].soon);
  refresh();
}

/**
 * Typing changes `form.note` without a render. `live` therefore compares the note with what the
 * field really holds; against the last rendered value, an empty note of a new form could look
 * unchanged and leave the old text standing.
 */
const openTab = (form: BookingForm) => html`
  ${form.tab === 'batch' ? rowsTab(form, refresh) : pasteTab(form, refresh)}
  <label class="note">
    备注（可选）<input
      class="field"
      placeholder=${PAGES[form.mode].notePlaceholder}
      .value=${live(form.note)}
      @input=${({ target }: Event) => (form.note = (target as HTMLInputElement).value)}
    >
  </label>`;

function closedTab({ mode, tab }: BookingForm): TemplateResult {
  const text = {
    in: `该入口（${tab === 'kit' ? '套装配比入库' : '导入 / 批量图案上传'}）将在后续版本开放`,
    out: '导入出库（按图纸 / 批量清单一键出库）将在后续版本开放',
  };
  return html`
    <div class="empty">
      <span class="sign">${PAGES[mode].icon}</span><img src=${emptyPicture} alt=""><p>${text[mode]}</p>
    </div>`;
}

function book(form: BookingForm): void {
  // Text still in the field is first taken in and shown. This press books nothing, so the user
  // sees what was read before pressing again.
  if (form.tab === 'manual' && form.text.trim()) {
    takeText(form);
    refresh();
  } else if (form.mode === 'in') bookIn(form);
  else bookOut(form);
}

function bookIn(form: BookingForm): void {
  const deliveries = bookable(form);
  if (!deliveries.length) myToast('还没有有效入库内容');
  else if (addStock(deliveries)) finish(form, '已入库');
  else myToast('入库失败');
}

function bookOut(form: BookingForm, force = false): void {
  const items = bookable(form).map(({ id, qty }) => ({ id, qty }));
  if (!items.length) {
    myToast('还没有有效出库内容');
    return;
  }
  // Whatever is none of the three words is a list of shortages. The user is then asked, and a yes
  // repeats the call with the same key and `force`. A duplicate ends the form as a booking does,
  // while a failure leaves it open for another try.
  const result = allocate(items, form.key, force);
  if (result === 'booked') finish(form, '出库完成');
  else if (result === 'duplicate') finish(form, '重复操作已跳过');
  else if (result === 'failed') myToast('出库失败');
  else askToOverdraw(result, () => bookOut(form, true));
}

function askToOverdraw(deficits: Deficit[], confirm: () => void): void {
  // The list must not be empty, since its first entry serves as the example in the question.
  const [{ id, need, onHand }] = deficits;
  askToConfirm({
    title: '库存不足提醒',
    text:
      `有 ${deficits.length} 项缺口（如 ${getBead(id)?.code ?? id}：需 ${need} / 在手 ${onHand}）。` +
      '继续出库将使这些色库存变为负数，是否强制出库？',
    button: '继续出库',
    confirm,
  });
}

/** The page stays a moment to show that it is done. It books nothing more. */
function finish(booked: BookingForm, message: string): void {
  // Disables the confirm button at the next render and keeps `closeBooking` from storing the form
  // as unbooked.
  booked.isBooked = true;
  refresh();
  myToast(message);
  setTimeout(() => {
    // Within the 600 ms the user may have closed this page and opened another, whose form is a
    // different object and must stay open.
    if (form === booked) closeBooking();
  }, CLOSES_AFTER_MS);
}
