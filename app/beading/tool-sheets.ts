import { html, nothing, type TemplateResult } from 'lit-html';
import { assign } from '../shell/assign.ts';
import { dots, option, switchRow } from '../shell/controls.ts';
import { blocksOf } from './board-geometry.ts';
import { toggle } from './flow.ts';
import { numberRow } from './number-row.ts';
import { keepTicks } from './save.ts';
import type { BeadingGuide, MarkMode } from './types.ts';

export interface SheetActions {
  /** Changes the guide and shows it changed. */
  change(edit: () => void): void;
  close(): void;
}

const LINE_COLOURS = ['#ef4444', '#3b82f6', '#22c55e', '#1f2328'];

export function guideLinesSheet({ lines }: BeadingGuide, { change, close }: SheetActions): TemplateResult {
  const gap = (text: string, field: 'dash' | 'solid') =>
    numberRow(text, lines[field], [1, 20], (value) => change(() => (lines[field] = value)));
  const offset = (text: string, field: 'offX' | 'offY') =>
    numberRow(text, lines[field], [-9, 9], (value) => change(() => (lines[field] = value)));
  return html`
    <div class="body">
      <div>
        ${switchRow('显示辅助线', lines.on, () => change(() => (lines.on = !lines.on)), 'bdGuideOn')}
        <div class="row">
          辅助线颜色${dots(LINE_COLOURS, lines.colour, (hex) => change(() => (lines.colour = hex)))}
        </div>
      </div>
      <h3 class="section">定位线间隔</h3>
      <div>
        ${gap('虚线间隔', 'dash')}
        ${gap('实线间隔', 'solid')}
      </div>
      <h3 class="section">定位线起始位置</h3>
      <div>
        ${offset('横向偏移', 'offX')}
        ${offset('纵向偏移', 'offY')}
      </div>
      <label class="section" for="bdGWidth">线条粗细<small class="num">${lines.width}x</small></label>
      <input
        id="bdGWidth"
        type="range"
        min="0.5"
        max="2"
        step="0.1"
        .value=${String(lines.width)}
        @input=${(event: Event) => change(() => (lines.width = Number((event.target as HTMLInputElement).value)))}
      />
    </div>
    <button id="bdGuideClose" class="btn" @click=${close}>收起</button>`;
}

const BLOCK_SIZES = [32, 52, 78, 104];

export function blockSheet(guide: BeadingGuide, { change, close }: SheetActions): TemplateResult {
  const { block, cols, rows } = guide;
  const switchBlocks = () => assign(block, block.on ? { on: false, active: -1 } : { on: true });
  const resize = (size: { width?: number; height?: number }) =>
    change(() => assign(block, { ...size, active: -1 }));
  const preset = (side: number) => {
    const isOn = block.width === side && block.height === side;
    return option(`${side}×${side}`, isOn, () => resize({ width: side, height: side }), 'num');
  };
  const direction = (dir: 'left' | 'right', text: string) =>
    option(text, block.dir === dir, () => change(() => (block.dir = dir)));
  return html`
    <h2>分块</h2>
    <div class="body">
      ${switchRow('启用分块', block.on, () => change(switchBlocks), 'bdBlockOn')}
      <h3 class="section">块尺寸</h3>
      <div class="options">${BLOCK_SIZES.map(preset)}</div>
      <h3 class="section">块宽 / 块高（格）</h3>
      <div>
        ${numberRow('块宽', block.width, [4, cols], (width) => resize({ width }))}
        ${numberRow('块高', block.height, [4, rows], (height) => resize({ height }))}
      </div>
      <h3 class="section">方向</h3>
      <div class="options two">${direction('left', '从左开始')}${direction('right', '从右开始')}</div>
      <div id="bdBlockMore" ?hidden=${!block.on}>${block.on ? blockNumbers(guide, change) : ''}</div>
    </div>
    <button class="btn" @click=${close}>收起</button>`;
}

/** The blocks to pick from and to tick off. */
function blockNumbers(guide: BeadingGuide, change: SheetActions['change']): TemplateResult {
  const { block } = guide;
  const { across, down, order } = blocksOf(guide);
  const pick = (position: number) => change(() => (block.active = position === block.active ? -1 : position));
  const finish = () => {
    if (block.active < 0) alert('请先选择一个块');
    else change(() => toggle(block.done, block.active));
    keepTicks();
  };
  const number = (_block: unknown, position: number) => {
    const look = block.done.has(position) ? 'num done' : 'num';
    return option(position + 1, position === block.active, () => pick(position), look);
  };
  return html`
    <h3 class="section">从哪块开始拼（${across}列×${down}行，共${order.length}块）</h3>
    <div class="block-numbers">${order.map(number)}</div>
    <button class="btn" @click=${finish}>✓ 标记当前块完成</button>
    <button class="btn" @click=${() => change(() => (block.active = -1))}>取消选中</button>`;
}

const MARK_MODES: [mode: MarkMode, name: string, use: string][] = [
  ['single', '单格', '点击单个格子打钩 / 再点取消'],
  ['region', '区域', '可见范围内同色一起打钩'],
  ['box', '方块', '拖出方框，选中全部打钩'],
];

export function markSheet({ mark }: BeadingGuide, { change, close }: SheetActions): TemplateResult {
  const take = (mode: MarkMode) => {
    change(() => (mark.mode = mode));
    close();
  };
  const clear = () => {
    if (!confirm('清空此图所有打钩？')) return;
    change(() => mark.set.clear());
    close();
  };
  const current = MARK_MODES.find(([mode]) => mode === mark.mode);
  const item = (name: string, use: string, press: () => void, on?: boolean) => html`
    <button class="row ${on ? 'on' : ''}" aria-pressed=${on ?? nothing} @click=${press}>
      <span><b>${name}</b><br><span class="soft">${use}</span></span>
      ${on ? html`<i class="ico ico-check end">✓</i>` : ''}
    </button>`;
  return html`
    <h2 id="bdMarkTitle">标记已拼完打钩${current ? `（当前：${current[1]}）` : ''}</h2>
    <div class="body">
      <div>
        ${MARK_MODES.map(([mode, name, use]) => item(name, use, () => take(mode), mode === mark.mode))}
      </div>
      <h3 class="section">操作</h3>
      <div>
        ${item('清空', '清空此图所有打钩（需确认）', clear)}
        ${current ? item('退出标记', '关闭标记模式，回到正常浏览', () => take('off')) : ''}
      </div>
    </div>`;
}
