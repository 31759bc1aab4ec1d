import { html, render } from 'lit-html';
import { assign } from '../shell/assign.ts';
import { switchRow } from '../shell/controls.ts';
import { byId, onPress } from '../shell/dom.ts';
import { myToast } from '../shell/feedback.ts';
import { closeLayer, isLayerOpen, openLayer } from '../shell/layers.ts';
import { renderBoard } from './board.ts';
import { numberRow } from './number-row.ts';
import { guideSettings, loadGuideSettings, MOST_REST_SEC, MOST_WORK_MIN, saveSettings } from './settings.ts';

let reminder: ReturnType<typeof setTimeout> | undefined;

/** Starts a new period of work, after which the user is asked to rest their eyes. */
function startEyeTimer(): void {
  stopEyeTimer();
  if (!guideSettings.eyeOn || !isLayerOpen('bdPage')) return;
  reminder = setTimeout(() => {
    alert(
      `已连续拼豆 ${guideSettings.eyeWorkMin} 分钟，请休息 ${guideSettings.eyeRestSec} 秒，眺望远方放松眼睛～`,
    );
    startEyeTimer();
  }, guideSettings.eyeWorkMin * 60_000);
}

export function stopEyeTimer(): void {
  clearTimeout(reminder);
}

function change(edit: Partial<typeof guideSettings>): void {
  assign(guideSettings, edit);
  saveSettings();
  showSettings();
  if ('eyeOn' in edit || 'eyeWorkMin' in edit || 'eyeRestSec' in edit) startEyeTimer();
  else renderBoard();
}

function showSettings(): void {
  const { hlStroke, centerCross, eyeOn, eyeWorkMin, eyeRestSec } = guideSettings;
  const content = html`
    <h2 class="section">图纸显示</h2>
    <div class="list">
      ${switchRow('高亮描边', hlStroke, () => change({ hlStroke: !hlStroke }), 'bdSetHlStroke')}
      <button class="row" id="bdSetGrid" @click=${() => myToast('即将推出')}>
        网格设置<span class="soft end">即将推出 ›</span>
      </button>
    </div>
    <h2 class="section">对准辅助</h2>
    <div class="list">
      ${switchRow('中心点十字标', centerCross, () => change({ centerCross: !centerCross }), 'bdSetCross')}
    </div>
    <h2 class="section">护眼提醒</h2>
    <div class="list">
      ${switchRow('定时休息提醒', eyeOn, () => change({ eyeOn: !eyeOn }), 'bdSetEye')}
      ${numberRow('提醒间隔（分钟）', eyeWorkMin, [1, MOST_WORK_MIN], (value) => change({ eyeWorkMin: value }), 'bdSetWorkV')}
      ${numberRow('休息时长（秒）', eyeRestSec, [1, MOST_REST_SEC], (value) => change({ eyeRestSec: value }), 'bdSetRestV')}
    </div>
    <p class="soft">设置会自动保存，返回拼豆页立即生效</p>`;
  render(content, byId('bdSettings', HTMLElement));
}

export function openSettings(): void {
  showSettings();
  openLayer('bdSettingsPage');
}

/** Takes the stored settings; the guide is open already, so the reminder starts with them. */
export function loadSettings(): void {
  loadGuideSettings();
  startEyeTimer();
}

export function startSettingsPage(): void {
  onPress('bdSetBack', () => closeLayer('bdSettingsPage'));
}
