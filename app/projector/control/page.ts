import { html, render, type TemplateResult } from 'lit-html';
import { beadingRun } from '../../canvas/beading-run.ts';
import { byId } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, isLayerOpen, openLayer } from '../../shell/layers.ts';
import { ProjectorBoxProtocol, type RemoteKey } from '../protocol.ts';
import { forgetConnection, notePageOpen } from '../records.ts';
import { calibrationPanel, persistProjCalib, pickNextPoint, pointMove } from './calibration.ts';
import { colorRows, confirmColorDone, nextColor, prevColor, quickBar, sortBar } from './colours.ts';
import { slider } from './fields.ts';
import { createLivenessProbe } from './liveness.ts';
import { menu } from './menu.ts';
import { panPanel, stopPanRepeat } from './pan.ts';
import { createPassthrough } from './passthrough.ts';
import { ask, beginProjection, changed, connection, S, sendControl } from './projection.ts';
import { screenPanel, turnPattern } from './screen-panel.ts';
import { inCalibration, type Panel } from './state.ts';
import { tipsLayer } from './tips.ts';

const CLOSES_AFTER_DISCONNECT_MS = 700;

const probe = createLivenessProbe(connection, (connected) => {
  if (connected) sendControl();
  if (connected === S.connected) return; // a frame was quicker
  S.connected = connected;
  // A box that is back shows its last picture, or after a restart none: it may have missed a colour.
  changed(connected ? 'now' : 'same');
  myToast(connected ? '投影已重新连接' : '与投影失去连接，请检查投影电源与 Wi-Fi');
});

const remote = createPassthrough({ connection, inCalibration: () => inCalibration(S), onKey });

export function openProjectorControlPage(): void {
  const { session } = beadingRun;
  if (!session) {
    myToast('图纸数据未就绪，请先在创作页生成并进入拼豆');
    return;
  }
  beginProjection(session, updateAllUI);
  notePageOpen();
  if (S.connected) probe.startConnectionProbe();
  else probe.stopConnectionProbe();
  openLayer('pcPage');
  sendControl();
  changed('now');
  remote.startWatchdog();
}

function closeProjectorControlPage(): void {
  remote.stopWatchdog();
  stopPanRepeat();
  probe.stopConnectionProbe();
  closeLayer('pcPage');
}

/** Closes the topmost layer of the page, then the page itself. */
export function stepProjectorBack(): boolean {
  if (!isLayerOpen('pcPage')) return false;
  if (S.showTips) S.showTips = false;
  else if (S.showMenu) S.showMenu = false;
  else if (S.activePanel) closePanel();
  else closeProjectorControlPage();
  changed('same');
  return true;
}

function onDisconnect(): void {
  if (!confirm('断开后需重新扫码才能投影，确定断开？')) return;
  remote.stopWatchdog(); // while the box can still be told
  probe.stopConnectionProbe();
  forgetConnection();
  Object.assign(connection, { notifyUrl: '', frameUrl: '', token: '' });
  S.connected = false;
  changed('same');
  myToast('已断开');
  setTimeout(closeProjectorControlPage, CLOSES_AFTER_DISCONNECT_MS);
}

function showPanel(panel: Panel | null): void {
  S.activePanel = panel;
  changed('now');
  remote.watchdogTimer();
}

const onTab = (panel: Panel): void => showPanel(S.activePanel === panel ? null : panel);

function closePanel(): void {
  if (inCalibration(S)) persistProjCalib();
  showPanel(null);
}

function calibDone(): void {
  persistProjCalib();
  remote.setKeyPassthrough(true);
  showPanel(null);
  myToast('校准完成，开始拼豆');
}

function onKey(key: RemoteKey): void {
  if (inCalibration(S)) {
    if (key === 'ok') pickNextPoint();
    else if (key !== 'back') pointMove(key);
    else {
      closePanel();
      myToast('校准已保存');
    }
    return;
  }
  const actions: Record<RemoteKey, () => unknown> = {
    up: prevColor,
    down: nextColor,
    left: () => turnPattern(-1),
    right: () => turnPattern(1),
    ok: confirmColorDone,
    back: () => ask(ProjectorBoxProtocol.leavePicture(connection)),
  };
  actions[key]();
}

function updateAllUI(): void {
  render(
    html`
      ${connectionBar()}${quickBar()}${sortBar()}${colorRows()}${tabBar()}
      ${S.showMenu ? menu(onDisconnect) : ''}
      ${S.activePanel ? panelSheet(S.activePanel) : ''}
      ${S.showTips ? tipsLayer() : ''}`,
    byId('pcPage', HTMLElement),
  );
}

function connectionBar(): TemplateResult {
  const toggleMenu = () => {
    S.showMenu = !S.showMenu;
    changed('same');
  };
  return html`
    <header class="conn">
      <button class="back" @click=${closeProjectorControlPage}><i class="ico ico-back">‹</i> 返回</button>
      <button class="state num ${S.connected ? '' : 'lost'}" @click=${toggleMenu}>
        <b>${S.connected ? '投影' : '未连接'}<i class="ico ico-more">···</i></b>${S.connected ? connection.ip : ''}
      </button>
    </header>`;
}

function tabBar(): TemplateResult {
  const tab = (panel: Panel, icon: string, sign: string, name: string, note = '') => html`
    <button class="tool ${S.activePanel === panel ? 'on' : ''}" @click=${() => onTab(panel)}>
      <i class="ico ${icon}">${sign}</i>${name}${note && html`<small>${note}</small>`}
    </button>`;
  return html`
    <nav class="tools panels">
      ${tab('brightness', 'ico-light', '☼', '亮度', `亮度 ${S.brightness}`)}
      ${tab('calib', 'ico-aim', '⌖', '校准')}${tab('screen', 'ico-picture', '▦', '画面')}${tab('pan', 'ico-move', '✥', '平移')}
    </nav>`;
}

function panelSheet(panel: Panel): TemplateResult {
  const panels: Record<Panel, () => TemplateResult> = {
    brightness: brightnessPanel,
    calib: () => calibrationPanel(calibDone),
    screen: screenPanel,
    pan: panPanel,
  };
  return html`
    <div class="mask panel active" @click=${(event: Event) => event.target === event.currentTarget && closePanel()}>
      <section class="sheet ${panel}">${panels[panel]()}</section>
    </div>`;
}

function brightnessPanel(): TemplateResult {
  const onBrightChange = (brightness: number) => {
    S.brightness = brightness;
    changed('soon');
    sendControl();
  };
  return html`
    <h2>亮度 <span class="num">${S.brightness}</span></h2>
    <div class="ends">
      <i class="ico ico-light small">☀</i>
      ${slider('亮度', { min: 1, max: 10, step: 1 }, S.brightness, onBrightChange)}
      <i class="ico ico-light">☀</i>
    </div>
    <p class="soft">投影太亮会让浅色豆子看不出区别，太暗则看不清格子。</p>`;
}
