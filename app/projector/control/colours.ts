import { html, type TemplateResult } from 'lit-html';
import { chip } from '../../shell/controls.ts';
import { beadColour } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import {
  type ColourStep,
  isDone,
  litColours,
  nextUndone,
  type SortMode,
  sortColours,
  stepFrom,
} from '../state.ts';
import { changed, page } from './projection.ts';

const SORTS: [SortMode, string][] = [
  ['cur', '按当前量'],
  ['total-desc', '按总用量多→少'],
  ['code', '按色号'],
  ['total-asc', '按总用量少'],
];

function selectIndex(position: number): void {
  page.litIndex = position;
  changed('now');
  document.querySelector('#pcPage .colours .on')?.scrollIntoView({ block: 'nearest' });
}

export const previousColour = (): void => selectIndex(stepFrom(page, -1));
export const nextColour = (): void => selectIndex(stepFrom(page, 1));

/** The lit colour is beaded: on to the next one. */
export function finishColour(): void {
  const { lit } = litColours(page);
  if (!lit) return;
  page.doneColours.add(lit.hex.toLowerCase());
  const next = nextUndone(page);
  const done = page.colours.filter(({ hex }) => isDone(page, hex)).length;
  selectIndex(next);
  myToast(next < 0 ? '全部颜色已完成' : `已完成 ${done}/${page.colours.length} 色`);
}

function onSort(mode: SortMode): void {
  const { lit } = litColours(page);
  page.sortMode = mode;
  page.colours = sortColours(page.colours, mode);
  page.litIndex = lit ? page.colours.indexOf(lit) : -1;
  changed('same');
}

/** Three beads on one thread: the one before, the one that shines, the one after. */
export function quickBar(): TemplateResult {
  const { lit, before, after } = litColours(page);
  const side = (name: string, colour: ColourStep | undefined, step: () => void) => html`
    <button class="side" @click=${step}>
      ${colour && html`<span class="bead" style=${beadColour(colour.hex)}></span>`}
      <span>${name} ${colour && html`<b>${colour.code}</b>`}</span>
    </button>`;
  const shining = lit
    ? html`<span class="bead" style=${beadColour(lit.hex)}></span>`
    : html`<span class="bead all">全</span>`;
  return html`
    <section class="quick">
      ${side('上一个', before, previousColour)}
      <div class="mid">
        ${shining}
        <div>
          <b>${lit?.code ?? '全亮'}</b>
          <span class="soft num">共 ${page.totalCount} 颗 · ${lit ? '高亮该色号' : '显示全部色号'}</span>
        </div>
        <div class="updown">
          <button aria-label="上一个" @click=${previousColour}><i class="ico ico-up">▲</i></button>
          <button aria-label="下一个" @click=${nextColour}><i class="ico ico-down">▼</i></button>
        </div>
      </div>
      ${side('下一个', after, nextColour)}
    </section>`;
}

export const sortBar = (): TemplateResult => html`
  <div class="sort">${SORTS.map(([mode, name]) => chip(name, page.sortMode === mode, () => onSort(mode)))}</div>`;

export function colourRows(): TemplateResult {
  const row = ({ hex, code, count }: ColourStep, position: number) => {
    const current = position === page.litIndex;
    const done = isDone(page, hex);
    return html`
      <button
        class="row ${current ? 'on' : ''}"
        aria-pressed=${current}
        @click=${() => selectIndex(current ? -1 : position)}
      >
        <span class="bead ${done ? 'done' : ''}" style=${beadColour(hex)}></span>
        <b class=${done ? 'ok' : ''}>${code}${done ? ' ✓' : ''}</b>
        <span class="end num">${count} 颗</span>
      </button>`;
  };
  const areAllLit = page.litIndex < 0;
  return html`
    <div class="list colours">
      <button class="row ${areAllLit ? 'on' : ''}" aria-pressed=${areAllLit} @click=${() => selectIndex(-1)}>
        <span class="bead all">全</span><b>全亮</b><span class="end">显示全部色号</span>
      </button>
      ${page.colours.map(row)}
    </div>`;
}
