/*
 * Builds the panel where the user sets how the pattern is projected. The controls take their
 * values from `page.screen` while the template is built, and their handlers store new ones through
 * `setScreen`. That in turn calls `changed`, which has the page shown again and asks for a new
 * frame. `beginProjection` must have set `page` before the panel is built.
 */
import { html, type TemplateResult } from 'lit-html';
import { clamp } from '../../shell/clamp.ts';
import { chip, dots, stepper, stepperRow, switchRow } from '../../shell/controls.ts';
import type { ScreenSettings, Turn } from '../state.ts';
import { PRESETS, type Range, slider } from './fields.ts';
import { changed, page } from './projection.ts';

/**
 * `Key` ties the value's type to its setting. `soon` lets the frame wait its turn, so dragging a
 * slider doesn't force a push for every step.
 */
function setScreen<Key extends keyof ScreenSettings>(key: Key, value: ScreenSettings[Key]): void {
  page.screen[key] = value;
  changed('soon');
}

/** A quarter turn, clockwise for 1. */
export const turnPattern = (direction: 1 | -1): void =>
  setScreen('rotate', ((page.screen.rotate + 360 + direction * 90) % 360) as Turn);

/**
 * Maps each setting that doesn't fit `Value` to `never`, which drops out of the union; `toggle`
 * therefore accepts on/off settings only.
 */
type KeysOf<Value> = {
  [Key in keyof ScreenSettings]: ScreenSettings[Key] extends Value ? Key : never;
}[keyof ScreenSettings];

/**
 * The handler reads the setting again when tapped, so it flips the value of that moment.
 */
const toggle = (text: string, key: KeysOf<boolean>) =>
  switchRow(text, page.screen[key], () => setScreen(key, !page.screen[key]));

const colours = (key: 'customColor' | 'bgColor' | 'gridColor' | 'auxColor' | 'customHlColor') =>
  dots(PRESETS, page.screen[key], (colour) => setScreen(key, colour));

const lineWidth = (text: string, key: 'gridWidth' | 'auxWidth') =>
  stepperRow(text, page.screen[key], (direction) => {
    // Rounded to tenths because binary sums drift: 0.7 + 0.1 gives 0.7999999999999999, which
    // becomes 0.8 here.
    const width = Math.round((page.screen[key] + direction * 0.1) * 10) / 10;
    setScreen(key, clamp(width, 0.2, 6));
  });

/**
 * The number in the caption comes from the state, so it follows the slider only because each move
 * has the page shown again.
 */
const slide = (
  text: string,
  key: 'outerScale' | 'innerHollow' | 'legendSize',
  range: Range,
  unit = '',
) => html`
  <div class="row caption">${text}<span class="end num soft">${page.screen[key]}${unit}</span></div>
  ${slider(text, range, page.screen[key], (value) => setScreen(key, value))}`;

export function screenPanel(): TemplateResult {
  const { screen } = page;
  // The choice of colour mode takes effect on the lit colour only; `beadPaint` ignores it while
  // none is lit.
  const mode = (value: ScreenSettings['colorMode'], text: string) =>
    chip(text, screen.colorMode === value, () => setScreen('colorMode', value));
  return html`
    <h2>画面设置</h2>
    <div class="body">
      <h3 class="section">投影颜色</h3>
      <div class="chips">${mode('orig', '原色')}${mode('white', '纯白')}${mode('custom', '自定义')}</div>
      ${screen.colorMode === 'custom' ? colours('customColor') : ''}

      <h3 class="section">旋转${stepper(`${screen.rotate}°`, turnPattern)}</h3>

      <h3 class="section">镜像</h3>
      ${toggle('左右镜像', 'mirror')}

      <h3 class="section">背景色</h3>
      ${colours('bgColor')}

      <h3 class="section">网格线</h3>
      ${toggle('显示网格线', 'gridOn')}
      ${screen.gridOn ? html`${colours('gridColor')}${lineWidth('网格线宽', 'gridWidth')}` : ''}

      <h3 class="section">辅助网格</h3>
      ${toggle('辅助网格', 'auxGridOn')}
      ${screen.auxGridOn ? auxGrid() : ''}

      <h3 class="section">铺满与形状</h3>
      ${toggle('无缝铺满（豆子占满格）', 'seamless')}
      ${toggle('矩阵模式（方形像素）', 'square')}
      ${slide('外围缩放', 'outerScale', { min: 20, max: 100, step: 1 })}
      ${slide('内部掘空', 'innerHollow', { min: 0, max: 80, step: 1 })}

      <h3 class="section">图例与高亮</h3>
      ${toggle('显示图例', 'legendOn')}
      ${screen.legendOn ? legend() : ''}
      ${toggle('相对高亮', 'relativeHl')}
      ${toggle('自定义高亮色', 'customHlOn')}
      ${screen.customHlOn ? colours('customHlColor') : ''}
    </div>`;
}

function auxGrid(): TemplateResult {
  // Stays within 2 to 20 pegs: a step up from 20 leaves 20.
  const stepGap = (direction: number) => setScreen('auxGap', clamp(page.screen.auxGap + direction, 2, 20));
  return html`
    ${stepperRow('网格间隔', page.screen.auxGap, stepGap)}
    ${lineWidth('线宽', 'auxWidth')}
    ${colours('auxColor')}`;
}

/**
 * The size is a percentage that `drawLegend` divides by 100, so 50 to 150 scales the legend by 0.5
 * to 1.5.
 */
const legend = (): TemplateResult => html`
  <div class="row caption">图例位置</div>
  <div class="ends">
    左${slider('图例位置', { min: 0, max: 100, step: 5 }, page.screen.legendX, (x) => setScreen('legendX', x), true)}右
  </div>
  ${slide('图例大小', 'legendSize', { min: 50, max: 150, step: 5 }, '%')}`;
