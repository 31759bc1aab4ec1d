import { html, type TemplateResult } from 'lit-html';
import { assign } from '../../shell/assign.ts';
import { clamp } from '../../shell/clamp.ts';
import { chip, dots, option, stepper, switchRow } from '../../shell/controls.ts';
import { myToast } from '../../shell/feedback.ts';
import {
  type BoardSize,
  MOST_PEGS,
  readSavedBoards,
  saveBoard,
  untouchedCalibration,
  writeAspectX,
  writeCalibration,
} from '../records.ts';
import { boardDims, type CalibrationState, type Direction, pointOfCorner, STEPS } from '../state.ts';
import { keepOnBoard } from './pan.ts';
import { changed, page, sendSettings } from './projection.ts';

const SQUARE_BOARDS = [52, 78, 104, 120];
const PATTERN_COLOURS = ['#34c759', '#ff3b30', '#ffcc00', '#007aff', '#ffffff', '#ff2d92'];
const CORNERS = ['左上', '右上', '左下', '右下'];
const CLOCKWISE = [0, 1, 3, 2];

export const persistProjCalib = (): void => writeCalibration(page.calib);

/** Changes what the frame shows of the calibration. */
function adjust(change: Partial<CalibrationState>): void {
  assign(page.calib, change);
  changed('soon');
}

function onBoardChanged(change: Partial<CalibrationState>): void {
  assign(page.calib, change);
  keepOnBoard();
  changed('soon');
}

function saveCurrentBoard(): void {
  // A size being typed counts too; on some phones the field keeps the focus when a button is pressed.
  (document.activeElement as HTMLElement | null)?.blur();
  const { cols, rows } = page.calib;
  if (readSavedBoards().some((board) => board.cols === cols && board.rows === rows)) {
    myToast('该版型已在列表里');
    return;
  }
  const isSaved = saveBoard({ cols, rows });
  changed('same');
  myToast(isSaved ? `已保存版型 ${cols}×${rows}` : '保存失败，手机存储空间不足');
}

/** Scale and stretch are the box's work. */
function setBoxSize(change: { scale: number } | { aspectX: number }): void {
  assign(page.calib, change);
  if ('aspectX' in change) writeAspectX(change.aspectX);
  persistProjCalib();
  changed('soon'); // the legend is drawn against the box's scale
  sendSettings();
}

function calibSquare(): void {
  const { nine, panGX, panGY } = untouchedCalibration();
  assign(page.calib, { nine, panGX, panGY, scale: 100 });
  persistProjCalib();
  sendSettings();
  changed('now');
}

/** After the box has forgotten how it was to turn, scale and stretch the picture, the page does the same. */
export function resetPicture(): void {
  assign(page.screen, { rotate: 0, mirror: false });
  page.calib.aspectX = 100;
  writeAspectX(100);
  calibSquare();
}

function restore(): void {
  calibSquare();
  myToast('已恢复未调状态');
}

const pickPoint = (activePoint: number): void => adjust({ target: 'point', activePoint });

export function pickNextPoint(): void {
  pickPoint(CLOCKWISE[(CLOCKWISE.indexOf(page.calib.activePoint) + 1) % CLOCKWISE.length]);
}

/** Moves the chosen corner, or the whole grid, by the chosen step; at most by the size of the board. */
export function pointMove(direction: Direction): void {
  const { calib } = page;
  const step = STEPS[calib.stepIndex] * (direction === 'left' || direction === 'up' ? -1 : 1);
  const { cols, rows } = boardDims(calib);
  const sideways = direction === 'left' || direction === 'right';
  // Rounded, so that steps there and back leave nothing behind.
  const move = (from: number) =>
    clamp(Math.round((from + step / (sideways ? cols : rows)) * 1e6) / 1e6, -1, 1);

  const point = calib.nine[pointOfCorner(calib.activePoint)];
  if (calib.target === 'pan') {
    if (sideways) calib.panGX = move(calib.panGX);
    else calib.panGY = move(calib.panGY);
  } else if (sideways) point.dx = move(point.dx);
  else point.dy = move(point.dy);

  persistProjCalib();
  changed('soon');
}

export function calibrationPanel(finish: () => void): TemplateResult {
  const { calib } = page;
  return html`
    <div class="body">
      <h3 class="section">1. 豆板多大？</h3>
      ${boardSizes()}

      <h3 class="section">2. 把投影框缩到和豆板一样大</h3>
      ${boxSize('缩小 −', '放大 ＋', calib.scale, (by) => setBoxSize({ scale: clamp(calib.scale + by, 20, 300) }))}
      <button class="btn" @click=${restore}>一键恢复未调状态</button>

      <h3 class="section">投影格子被拉宽？调横向比例直到方正</h3>
      ${boxSize('压窄 −', '拉宽 ＋', calib.aspectX, (by) => setBoxSize({ aspectX: clamp(calib.aspectX + by, 40, 150) }))}

      <h3 class="section">3. 选点后用方向键校正（按键位置=投影上的位置）</h3>
      ${corners()}

      <h3 class="section">4. 校准图案</h3>
      <div class="chips">
        ${chip('对角', calib.pattern === 'diag', () => adjust({ pattern: 'diag' }))}
        ${chip('交错', calib.pattern === 'stagger', () => adjust({ pattern: 'stagger' }))}
      </div>
      ${dots(PATTERN_COLOURS, calib.patternColor, (patternColor) => adjust({ patternColor }))}
      ${switchRow('散布校验点（看散点是否都落在豆钉上）', calib.scatter, () => adjust({ scatter: !calib.scatter }))}
    </div>
    <button class="btn go" @click=${finish}>完成，开始拼豆</button>`;
}

function boardSizes(): TemplateResult {
  const { board, customOn, cols, rows } = page.calib;
  const square = (side: number) =>
    chip(`${side}×${side}`, !customOn && board === side, () =>
      onBoardChanged({ board: side, customOn: false }),
    );
  const saved = (size: BoardSize) =>
    chip(
      `${size.cols}×${size.rows}`,
      customOn && size.cols === cols && size.rows === rows,
      () => onBoardChanged({ ...size, customOn: true }),
      'saved',
    );
  return html`
    <div class="chips num">${SQUARE_BOARDS.map(square)}${readSavedBoards().map(saved)}</div>
    ${switchRow('自定义', customOn, () => onBoardChanged({ customOn: !customOn }))}
    ${
      customOn
        ? html`${pegs('横向', 'cols')}${pegs('纵向', 'rows')}
            <button class="btn" @click=${saveCurrentBoard}>保存版型</button>`
        : ''
    }`;
}

function pegs(name: string, side: 'cols' | 'rows'): TemplateResult {
  const set = (value: number) => onBoardChanged({ [side]: clamp(value, 1, MOST_PEGS) });
  const read = ({ target }: Event) => {
    const field = target as HTMLInputElement;
    const typed = Number.parseInt(field.value, 10);
    set(Number.isNaN(typed) ? page.calib[side] : typed);
    field.value = String(page.calib[side]);
  };
  const field = html`
    <input type="number" inputmode="numeric" aria-label=${name} .value=${String(page.calib[side])} @change=${read}>`;
  return html`<div class="row">${name}${stepper(field, (direction) => set(page.calib[side] + direction))}</div>`;
}

const boxSize = (less: string, more: string, percent: number, change: (by: number) => void) => html`
  <div class="box-size num">
    <button class="btn" @click=${() => change(-2)}>${less}</button>
    <b>${percent}%</b>
    <button class="btn" @click=${() => change(2)}>${more}</button>
  </div>`;

function corners(): TemplateResult {
  const { target, activePoint, stepIndex } = page.calib;
  const corner = (point: number) =>
    option(CORNERS[point], target === 'point' && activePoint === point, () => pickPoint(point));
  const arrow = (direction: Direction, text: string) => html`
    <button class="btn ${direction}" @click=${() => pointMove(direction)}>${text}</button>`;
  const resetGrid = () => adjust({ panGX: 0, panGY: 0 });
  const pickGrid = () => {
    page.calib.target = 'pan';
    changed('same');
  };
  return html`
    <div class="corners">
      <div class="points">${[0, 1, 2, 3].map(corner)}</div>
      <div class="arrows">${arrow('up', '↑')}${arrow('left', '←')}${arrow('right', '→')}${arrow('down', '↓')}</div>
    </div>
    <div class="chips">
      ${chip('⇱ 整体网格平移', target === 'pan', pickGrid)}
      <button class="chip" @click=${resetGrid}>网格回位</button>
    </div>
    <div class="chips num">
      <span class="soft">步长</span>
      ${STEPS.map((step, i) =>
        chip(`${step} 格`, stepIndex === i, () => {
          page.calib.stepIndex = i;
          changed('same');
        }),
      )}
    </div>
    <p class="soft">
      点九宫格里的键=选中投影框对应位置的点；点「整体网格平移」后方向键移动整块网格。四角是五筒点簇（麻将五筒排列）：中心点对准对角线第 2 颗豆钉，四角点各压一颗豆钉，五点都落豆钉即对正。
    </p>`;
}
