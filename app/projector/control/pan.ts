import { html, type TemplateResult } from 'lit-html';
import { assign } from '../../shell/assign.ts';
import { clamp } from '../../shell/clamp.ts';
import { withoutFinger } from '../../shell/dom.ts';
import { panTo, turnedBox } from '../frame/placement.ts';
import { boardDims, type Direction } from '../state.ts';
import { changed, page, projected } from './projection.ts';

const LONG_PRESS_MS = 350;
const REPEAT_MS = 140;
let waiting: ReturnType<typeof setTimeout> | undefined;
let repeating: ReturnType<typeof setInterval> | undefined;

/** Lays the pattern's top left corner over a peg, or the nearest one where the pattern still touches the board. */
function place(left: number, top: number): void {
  const { cols, rows } = boardDims(page.calib);
  const { width, height } = turnedBox(page, projected);
  assign(page, panTo(clamp(left, -width, cols), clamp(top, -height, rows), page, projected));
}

function moveTo(left: number, top: number): void {
  place(left, top);
  changed('soon');
}

/** After the board has become smaller. */
export function keepOnBoard(): void {
  const { left, top } = turnedBox(page, projected);
  place(left, top);
}

const UNIT: Record<Direction, [right: number, down: number]> = {
  up: [0, -1],
  down: [0, 1],
  left: [-1, 0],
  right: [1, 0],
};

function panBy(direction: Direction): void {
  const [right, down] = UNIT[direction];
  const { left, top } = turnedBox(page, projected);
  moveTo(left + right, top + down);
}

/** Lays the pattern against the board's edges: 0 is the left or top one, 1 the right or bottom one. */
function panCorner(right: 0 | 1, bottom: 0 | 1): void {
  const { cols, rows } = boardDims(page.calib);
  const { width, height } = turnedBox(page, projected);
  moveTo(right * (cols - width), bottom * (rows - height));
}

function panCenter(): void {
  const { cols, rows } = boardDims(page.calib);
  const { width, height } = turnedBox(page, projected);
  moveTo(Math.round((cols - width) / 2), Math.round((rows - height) / 2));
}

function startPanRepeat(direction: Direction): void {
  waiting = undefined;
  panBy(direction);
  repeating = setInterval(() => panBy(direction), REPEAT_MS);
}

export function stopPanRepeat(): void {
  clearTimeout(waiting);
  clearInterval(repeating);
  waiting = undefined;
}

/** A short press moves one step when it ends, a long one keeps moving until it ends. */
const arrowPresses = (direction: Direction) => ({
  start(event: PointerEvent) {
    (event.currentTarget as HTMLElement).setPointerCapture(event.pointerId);
    stopPanRepeat();
    waiting = setTimeout(() => startPanRepeat(direction), LONG_PRESS_MS);
  },
  end() {
    const short = waiting !== undefined;
    stopPanRepeat();
    if (short) panBy(direction);
  },
});

export function panPanel(): TemplateResult {
  const arrow = (direction: Direction, text: string) => {
    const { start, end } = arrowPresses(direction);
    return html`
      <button class="btn" @pointerdown=${start} @pointerup=${end} @pointercancel=${stopPanRepeat}
        @click=${withoutFinger(() => panBy(direction))} @contextmenu=${(event: Event) => event.preventDefault()}>${text}</button>`;
  };
  const press = (text: string, action: () => void) =>
    html`<button class="btn" @click=${action}>${text}</button>`;
  return html`
    <h2>图纸平移</h2>
    <p class="soft num">当前平移（列 ${page.panX}, 行 ${page.panY}）</p>
    <div class="pad">
      ${press('左上', () => panCorner(0, 0))}${arrow('up', '↑')}${press('右上', () => panCorner(1, 0))}
      ${arrow('left', '←')}${press('居中', panCenter)}${arrow('right', '→')}
      ${press('左下', () => panCorner(0, 1))}${arrow('down', '↓')}${press('右下', () => panCorner(1, 1))}
    </div>
    <p class="soft">
      长按方向键连续移动；移出画板框的部分不可见。「居中」推到板子正中，四角按键让图纸对应角贴合网格对应角（图比板大时对应角对齐、超出部分裁切）。
    </p>`;
}
