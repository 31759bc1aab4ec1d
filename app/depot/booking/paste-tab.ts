/*
 * Turns free text into booking rows. Typing keeps the text in the form, parsing stores its result
 * beside it, and filling makes rows of that result and switches the form to its row list. The
 * buttons do these steps one by one with a redraw after each, while takeText runs them in one go
 * and leaves the redraw to its caller.
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { beadColour } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { type ParsedBeadText, parseBeadText } from '../bead-text.ts';
import { type BookingForm, fillRows } from './form.ts';

const example = (text: string) => html`<b>${text}</b>`;

const TIPS = {
  in: html`粘贴一段文字，自动解析色号与数量。支持：${example('A1 10g B9 20g')} / ${example('A1 B9 各10g')} / ${example('A1 1000粒')}。克按品牌密度换算成粒（mard 2.8 / perler 2.7 / hama 2.85 / artkal 3.0）。`,
  out: html`粘贴一段文字自动解析要出库的色号与数量（同入库：${example('A1 10g B9 20g')} / ${example('A1 1000粒')}）。克按品牌密度换算成粒。`,
};
const PLACEHOLDERS = { in: '例如：A1 10g B9 20g C15 30g', out: '例如：A1 200 B9 100' };

/**
 * Reads only the stored parse, so null and a parse without items both end in the toast and leave
 * the rows alone.
 */
function fill(form: BookingForm): void {
  if (form.parsed?.items.length) {
    fillRows(form, form.parsed.items);
    myToast('已填入批量列表');
  } else myToast('没有可导入的内容');
}

function warnOf({ unmatched }: ParsedBeadText): void {
  if (unmatched.length) myToast(`有无效色号：${unmatched.join(' ')}`);
}

/** What was pasted becomes rows, for people to see before it counts. */
export function takeText(form: BookingForm): void {
  const parsed = parseBeadText(form.text);
  form.parsed = parsed;
  fill(form);
  // Goes by the local result, since a successful fill has already set form.parsed to null.
  warnOf(parsed);
}

/** Beads and amounts out of a text that people have noted or been sent. */
export function pasteTab(form: BookingForm, refresh: () => void): TemplateResult {
  const parse = () => {
    form.parsed = parseBeadText(form.text);
    warnOf(form.parsed);
    refresh();
  };
  const fillIn = () => {
    fill(form);
    refresh();
  };
  // Typing changes form.text without a redraw. live compares with what the field holds now, not
  // with the value last rendered, so a later render still corrects the field.
  return html`
    <p class="soft">${TIPS[form.mode]}</p>
    <textarea
      class="field"
      rows="4"
      placeholder=${PLACEHOLDERS[form.mode]}
      .value=${live(form.text)}
      @input=${({ target }: Event) => (form.text = (target as HTMLTextAreaElement).value)}
    ></textarea>
    <div class="answers">
      <button class="btn" @click=${parse}>解析</button>
      <button class="btn" @click=${fillIn}>填入列表</button>
    </div>
    ${form.parsed ? parsedList(form.parsed) : ''}`;
}

const parsedList = ({ items, unmatched }: ParsedBeadText) => html`
  <h2 class="section">解析结果（${items.length} 色）</h2>
  <ul class="list">
    ${items.map(
      ({ hex, code, qty }) => html`
        <li class="row"><span class="bead" style=${beadColour(hex)}></span><b>${code}</b><span class="num end">${qty} 粒</span></li>`,
    )}
    ${unmatched.length ? html`<li class="row bad">未识别：${unmatched.join(' ')}</li>` : ''}
  </ul>`;
