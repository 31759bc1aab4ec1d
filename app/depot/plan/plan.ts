/*
 * Shows what a pattern, or a bare list of colours, takes from the active warehouse, and leads on
 * to the beading. Only the list and the chosen placement are kept here; pattern and stock are read
 * anew by each refresh, which rebuilds the plan and renders the whole page. A change of warehouse,
 * board, anchor or colour therefore ends in a refresh. startPlan has to run first, as it registers
 * the openers and binds the buttons.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { leaveBeading } from '../../canvas/beading-run.ts';
import { editor } from '../../canvas/state.ts';
import { saveDrawing } from '../../drawings/save.ts';
import type { AnchorPos } from '../../pattern/beading.ts';
import { drawSmall } from '../../pattern/preview.ts';
import type { ColorMap, PixelData } from '../../pattern/types.ts';
import { assign } from '../../shell/assign.ts';
import { option } from '../../shell/controls.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, closeOnTapBeside, openLayer } from '../../shell/layers.ts';
import { services } from '../../shell/services.ts';
import { actionSheet } from '../sheets.ts';
import {
  activeWarehouse,
  type DepotReading,
  onHand,
  readDepot,
  recordShortages,
  switchWarehouse,
} from '../store.ts';
import { troubleNotice } from '../trouble.ts';
import { type BeadPlan, buildBeadPlan, type PlanRow } from './bead-plan.ts';
import { adviceSection, billSection, planFigures, unmappedSection } from './bill.ts';
import { openReplaceSheet } from './replace-sheet.ts';

const BOARDS = [
  { size: 52, label: '52钉', note: '迷你' },
  { size: 78, label: '78钉', note: '小型' },
  { size: 104, label: '104钉', note: '标准' },
  { size: 120, label: '120钉', note: '大号' },
];

const ANCHORS: [AnchorPos, string][] = [
  ['tl', '左上'],
  ['tc', '上中'],
  ['tr', '右上'],
  ['mid', '中心'],
];

/** The last choice holds until the app ends. */
const placement = { boardSize: 104, anchorPos: 'mid' as AnchorPos };

/**
 * Pixel data with 0 columns counts as no pattern, so callers need to test for null only.
 */
const patternToBead = (): PixelData | null =>
  editor.currentPixelData?.cols ? editor.currentPixelData : null;

/** Colours that came without a pattern, and are planned for in place of the one in hand. */
let list: ColorMap | null = null;

/** Between a finished pattern and its beading: what it takes, and what of that is there. */
export function openBeadPlan(): void {
  if (!patternToBead()) {
    myToast('请先生成像素稿');
    return;
  }
  showPlan(null);
}

function showPlan(colours: ColorMap | null): void {
  // Set before the refresh, which chooses its source by it. null drops a list from an earlier
  // visit, or the pattern would stay hidden behind it.
  list = colours;
  // The foot is shown for a pattern only; a list has none to save or to bead.
  byId('bcFoot', HTMLElement).hidden = list !== null;
  openLayer('bcPage');
  refresh();
  // The element outlives the visit and would keep its last scroll position.
  byId('bcPlan', HTMLElement).scrollTo(0, 0);
}

function closeBeadPlan(): void {
  closeLayer('bcReplaceMask');
  closeLayer('bcPage');
}

export function leaveBeadPlan(): void {
  closeBeadPlan();
  // The list is still set after closing, and tells which way the user came: back to the source of
  // the list, or out of the beading.
  if (list) services.openChartSource?.();
  else leaveBeading();
}

function refresh(): void {
  // Stays null while a list is planned for, even if the editor holds a pattern.
  const pattern = list ? null : patternToBead();
  const colours = list ?? pattern?.colorMap;
  if (!colours) return;
  const reading = readDepot();
  const warehouse = activeWarehouse(reading.store);
  // Without a warehouse everything counts 0, so the whole need shows as missing.
  const stock = (beadId: string) => (warehouse ? onHand(warehouse, beadId) : 0);
  const plan = buildBeadPlan(colours, stock);
  // The sheet gets the same stock function as the plan, so both judge by one reading, and the
  // refresh with which to redraw the plan.
  const replace = (row: PlanRow) => openReplaceSheet(row, stock, refresh);
  showStockState(plan);
  render(planPage(pattern, plan, reading, replace), byId('bcPlan', HTMLElement));
  if (!pattern) return;
  // Must follow the render, which creates the canvas. The scale fits the longer side: 200 × 100
  // cells get 88 / 200 = 0.44 each.
  drawSmall(byId('bcThumb', HTMLCanvasElement), pattern, THUMB_SIDE / Math.max(pattern.cols, pattern.rows));
}

function showStockState({ short }: BeadPlan): void {
  const state = byId('bcState', HTMLElement);
  state.textContent = short.length ? `缺 ${short.length} 色` : '库存足';
  state.className = short.length ? 'tag miss' : 'tag ok';
}

function planPage(
  pattern: PixelData | null,
  plan: BeadPlan,
  reading: DepotReading,
  replace: (row: PlanRow) => void,
): TemplateResult {
  const { store } = reading;
  const name = activeWarehouse(store)?.name || '主仓库';
  // For a list, pattern is null, and lit-html draws null as nothing. So the thumbnail, the replace
  // buttons and the choice of board all drop out.
  return html`
    ${troubleNotice(reading)}
    <section class="card now">
      ${pattern && html`<canvas id="bcThumb"></canvas>`}
      <div>
        ${
          pattern
            ? html`<span class="soft">当前图纸</span><b class="num">${pattern.cols}×${pattern.rows} 格</b>`
            : html`<span class="soft">图片里的清单</span><b class="num">${plan.rows.length + plan.unmapped.length} 色</b>`
        }
        <button class="warehouse-line" @click=${chooseWarehouse}>
          <i class="ico ico-box"></i><span>仓库 · ${name}</span> ›
        </button>
      </div>
      ${planFigures(plan)}
    </section>
    ${billSection(plan, pattern && replace)}
    ${adviceSection(plan, store.thresholds.replenishBatch, () => record(plan))}
    ${unmappedSection(plan)}
    ${pattern && boardSections()}`;
}

const boardSections = () => html`
    <p class="soft">确认用料后可「保存」图纸，或点「开始拼豆」进入拼豆视图</p>
    <h2 class="section">选择豆板</h2>
    <div class="options num">
      ${BOARDS.map(({ size, label, note }) =>
        placing(html`${label}<small>${note}</small>`, size === placement.boardSize, { boardSize: size }),
      )}
    </div>
    <h2 class="section">起始锚点</h2>
    <div class="options">
      ${ANCHORS.map(([anchorPos, label]) => placing(label, anchorPos === placement.anchorPos, { anchorPos }))}
    </div>`;

/**
 * An option passes only the setting it stands for, board or anchor; the refresh then moves the
 * mark to it.
 */
const placing = (content: unknown, isOn: boolean, choice: Partial<typeof placement>) =>
  option(content, isOn, () => {
    assign(placement, choice);
    refresh();
  });

const THUMB_SIDE = 88;

function chooseWarehouse(): void {
  const { store } = readDepot();
  const warehouses = Object.values(store.warehouses);
  if (warehouses.length < 2) {
    myToast('当前只有这一个仓库，可在「豆仓」里新建');
    return;
  }
  actionSheet(
    warehouses.map(({ id, name }) => ({
      label: id === store.activeWh ? `${name}（当前）` : name,
      run: () => {
        // The current warehouse needs no write and no redraw.
        if (id === store.activeWh) return;
        if (!switchWarehouse(id)) myToast('保存失败');
        // Runs after a failed switch too, so the page shows the warehouse that the store really
        // names.
        refresh();
      },
    })),
  );
}

function record({ short }: BeadPlan): void {
  // Records the bare gaps, not the packs of the advice: 256 missing beads go in as 256.
  const isStored = recordShortages(short.map(({ bead, gap }) => ({ id: bead.id, qty: gap })));
  myToast(isStored ? `已记入 ${short.length} 色，可在豆仓查看` : '记入失败');
}

function startGuide(): void {
  // Checked again, since the button also has to cope with a pattern that is gone by now.
  if (!patternToBead()) {
    myToast('数据未就绪，请重新生成');
    return;
  }
  // The plan and its sheet are closed first, so that neither stays open along with the beading
  // page.
  closeBeadPlan();
  services.openBeadingPage?.(placement);
}

export function startPlan(): void {
  services.openBeadPlan = openBeadPlan;
  services.openBeadList = showPlan;
  onPress('bcBack', leaveBeadPlan);
  // The arrow keeps whatever onPress may pass along from reaching saveDrawing as an argument.
  onPress('bcSave', () => saveDrawing());
  onPress('bcStart', startGuide);
  closeOnTapBeside('bcReplaceMask');
}
