import { html, type TemplateResult } from 'lit-html';
import { beadColor } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { changed, S } from './projection.ts';
import {
  type ColorStep,
  isDone,
  litColors,
  nextUndone,
  type SortMode,
  sortColors,
  stepFrom,
} from './state.ts';

const SORTS: [SortMode, string][] = [
  ['cur', '按当前量'],
  ['total-desc', '按总用量多→少'],
  ['code', '按色号'],
  ['total-asc', '按总用量少'],
];

function selectIndex(position: number): void {
  S.curIndex = position;
  changed('now');
  document.querySelector('#pcPage .colours .on')?.scrollIntoView({ block: 'nearest' });
}

export const prevColor = (): void => selectIndex(stepFrom(S, -1));
export const nextColor = (): void => selectIndex(stepFrom(S, 1));

/** The lit colour is beaded: on to the next one. */
export function confirmColorDone(): void {
  const { curColor } = litColors(S);
  if (!curColor) return;
  S.doneColors.add(curColor.hex.toLowerCase());
  const next = nextUndone(S);
  const done = S.colorList.filter(({ hex }) => isDone(S, hex)).length;
  selectIndex(next);
  myToast(next < 0 ? '全部颜色已完成' : `已完成 ${done}/${S.colorList.length} 色`);
}

function onSort(mode: SortMode): void {
  const { curColor } = litColors(S);
  S.sortMode = mode;
  S.colorList = sortColors(S.colorList, mode);
  S.curIndex = curColor ? S.colorList.indexOf(curColor) : -1;
  changed('same');
}

/** Three beads on one thread: the one before, the one that shines, the one after. */
export function quickBar(): TemplateResult {
  const { curColor, prevColor: before, nextColor: after } = litColors(S);
  const side = (name: string, color: ColorStep | undefined, step: () => void) => html`
    <button class="side" @click=${step}>
      ${color && html`<span class="bead" style=${beadColor(color.hex)}></span>`}
      <span>${name} ${color && html`<b>${color.code}</b>`}</span>
    </button>`;
  const shining = curColor
    ? html`<span class="bead" style=${beadColor(curColor.hex)}></span>`
    : html`<span class="bead all">全</span>`;
  return html`
    <section class="quick">
      ${side('上一个', before, prevColor)}
      <div class="mid">
        ${shining}
        <div>
          <b>${curColor?.code ?? '全亮'}</b>
          <span class="soft num">共 ${S.totalCount} 颗 · ${curColor ? '高亮该色号' : '显示全部色号'}</span>
        </div>
        <div class="updown">
          <button aria-label="上一个" @click=${prevColor}><i class="ico ico-up">▲</i></button>
          <button aria-label="下一个" @click=${nextColor}><i class="ico ico-down">▼</i></button>
        </div>
      </div>
      ${side('下一个', after, nextColor)}
    </section>`;
}

export const sortBar = (): TemplateResult => html`
  <div class="sort">
    ${SORTS.map(
      ([mode, name]) => html`
        <button class="chip ${S.sortMode === mode ? 'on' : ''}" @click=${() => onSort(mode)}>${name}</button>`,
    )}
  </div>`;

export function colorRows(): TemplateResult {
  const row = ({ hex, code, count }: ColorStep, position: number) => {
    const current = position === S.curIndex;
    const done = isDone(S, hex);
    return html`
      <button class="row ${current ? 'on' : ''}" @click=${() => selectIndex(current ? -1 : position)}>
        <span class="bead ${done ? 'done' : ''}" style=${beadColor(hex)}></span>
        <b class=${done ? 'ok' : ''}>${code}${done ? ' ✓' : ''}</b>
        <span class="end num">${count} 颗</span>
      </button>`;
  };
  return html`
    <div class="list colours">
      <button class="row ${S.curIndex < 0 ? 'on' : ''}" @click=${() => selectIndex(-1)}>
        <span class="bead all">全</span><b>全亮</b><span class="end">显示全部色号</span>
      </button>
      ${S.colorList.map(row)}
    </div>`;
}
