import { html, nothing, render, type TemplateResult } from 'lit-html';
import type { ColorEntry } from '../pattern/types.ts';
import { beadColour, byId } from '../shell/dom.ts';
import { myToast } from '../shell/feedback.ts';
import { closeLayer, closeOnTapBeside, isLayerOpen, openLayer } from '../shell/layers.ts';
import { showClock, updateBars } from './bars.ts';
import { fitBoard, renderBoard } from './board.ts';
import { colourProgress, moveColour, restartGuide, toggle } from './flow.ts';
import { keepTicks, saveProgress } from './save.ts';
import { guideState } from './session.ts';
import { openSettings } from './settings-page.ts';
import { showSummary } from './summary.ts';
import { blockSheet, guideLinesSheet, markSheet, type SheetActions } from './tool-sheets.ts';
import type { BeadingGuide } from './types.ts';

const SHEETS = {
  bdSheetB1: colourSheet,
  bdSheetGuide: guideLinesSheet,
  bdSheetMark: markSheet,
  bdSheetBlock: blockSheet,
  bdSheetMore: moreSheet,
} satisfies Record<string, (guide: BeadingGuide, actions: SheetActions) => TemplateResult>;

type SheetId = keyof typeof SHEETS;
let openSheet: SheetId | null = null;

const actions: SheetActions = { change, close: closeGuideSheet };

/** Every change of the guide takes this road: the board, the bars and the open sheet follow. */
export function change(edit: () => void): void {
  edit();
  renderBoard();
  updateBars();
  showSheet();
}

function showSheet(): void {
  if (openSheet) render(SHEETS[openSheet](guideState, actions), byId(openSheet, HTMLElement));
}

export function openGuideSheet(id: SheetId): void {
  openSheet = id;
  showSheet();
  for (const sheet of Object.keys(SHEETS)) byId(sheet, HTMLElement).hidden = sheet !== id;
  openLayer('bdMask');
  byId(id, HTMLElement).querySelector('.row.on')?.scrollIntoView({ block: 'center' });
}

export function closeGuideSheet(): void {
  openSheet = null;
  closeLayer('bdMask');
}

export function closeSheetIfAny(): boolean {
  if (!isLayerOpen('bdMask')) return false;
  closeGuideSheet();
  return true;
}

/** The colours in the order of beading. */
function colourSheet(guide: BeadingGuide): TemplateResult {
  const { total, beaded, percent } = colourProgress(guide);
  const row = ({ hex, name, count }: ColorEntry, at: number) => {
    const done = guide.done.has(hex);
    const isLit = hex === guide.currentHex;
    const press = (edit: () => void) => () => change(edit);
    const tick = () => {
      toggle(guide.done, hex);
      keepTicks();
    };
    return html`
      <li class="row ${isLit ? 'on' : ''}">
        <button class="colour" aria-pressed=${isLit} @click=${press(() => (guide.currentHex = hex))}>
          <span class="bead ${done ? 'done' : ''}" style=${beadColour(hex)}></span>
          <b>${name}</b><span class="soft num">${count}</span>
        </button>
        <button class="tickbox ${done ? 'on' : ''}" aria-pressed=${done} @click=${press(tick)}>
          <span>${done ? '✓' : '勾'}</span>
        </button>
        <button class="press" aria-label="上移" @click=${press(() => moveColour(guide, at, -1))}><i class="ico ico-up">↑</i></button>
        <button class="press" aria-label="下移" @click=${press(() => moveColour(guide, at, 1))}><i class="ico ico-down">↓</i></button>
      </li>`;
  };
  return html`
    <header>
      <h2>色板</h2>
      <span id="bdProg" class="soft num">${total ? `${percent}% · ${beaded}/${total}` : '0%'}</span>
      <button id="bdAllLit" class="btn" @click=${() => change(() => (guide.currentHex = null))}>全亮</button>
      <button id="bdB1Close" class="btn" @click=${closeGuideSheet}>收起</button>
    </header>
    <div class="progress" style=${`--p:${percent}%`}></div>
    <ul class="body hues">${guide.list.map(row)}</ul>`;
}

const HELP = `操作帮助

· 单指拖动平移图纸，双指捏合缩放
· 底栏 ‹ › 切色；点中间色块开色板（勾选完成/排序）；「全亮」恢复全部颜色
· 顶栏：镜像=水平翻转；对比=看原图；色号/数豆/辅助线/分块/标记 再次点击关闭
· 更多菜单：回到中心/保存状态/重来/锁定/提前结束/设置/帮助
· 设置页：高亮描边/中心十字/护眼提醒，自动保存`;

function moreSheet(guide: BeadingGuide): TemplateResult {
  const item = (icon: string, text: string, press: () => void, id?: string) => html`
    <button
      class="row"
      id=${id ?? nothing}
      @click=${() => {
        closeGuideSheet();
        press();
      }}
    >
      <i class="ico ${icon}"></i>${text}
    </button>`;
  return html`
    <h2>更多</h2>
    <div class="body"><div>
      ${item('ico-aim', '回到中心', () => {
        fitBoard();
        myToast('已回到中心');
      })}
      ${item('ico-save', '保存当前图纸状态', saveProgress)}
      ${item('ico-rotate', '重来（清空进度/标记/计时）', restart)}
      ${item('ico-lock', guide.locked ? '解锁画布' : '锁定画布', () => change(() => (guide.locked = !guide.locked)), 'bdMoreLock')}
      ${item('ico-check', '提前结束拼豆', () => {
        if (confirm('提前结束拼豆？将展示完成摘要')) showSummary();
      })}
      ${item('ico-gear', '设置', openSettings)}
      ${item('ico-book', '帮助', () => alert(HELP))}
    </div></div>
    <button id="bdMoreClose" class="btn" @click=${closeGuideSheet}>取消</button>`;
}

function restart(): void {
  if (!confirm('清空全部进度、标记与计时？')) return;
  change(() => restartGuide(guideState));
  showClock();
}

export function startSheets(): void {
  closeOnTapBeside('bdMask', closeGuideSheet);
}
