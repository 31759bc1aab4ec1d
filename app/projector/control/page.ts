import { html, render, type TemplateResult } from 'lit-html';
import { beadingRun } from '../../canvas/beading-run.ts';
import { assign } from '../../shell/assign.ts';
import { byId } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, isLayerOpen, onTapBeside, openLayer } from '../../shell/layers.ts';
import { ProjectorBoxProtocol, type RemoteKey } from '../protocol.ts';
import { forgetConnection, notePageOpen } from '../records.ts';
import { inCalibration, type Panel } from '../state.ts';
import { calibrationPanel, persistProjCalib, pickNextPoint, pointMove } from './calibration.ts';
import { colourRows, finishColour, nextColour, previousColour, quickBar, sortBar } from './colours.ts';
import { slider } from './fields.ts';
import { createLivenessProbe } from './liveness.ts';
import { menu } from './menu.ts';
import { panPanel, stopPanRepeat } from './pan.ts';
import { createPassthrough } from './passthrough.ts';
import { ask, beginProjection, changed, connection, page, sendSettings } from './projection.ts';
import { screenPanel, turnPattern } from './screen-panel.ts';
import { tipsLayer } from './tips.ts';

const CLOSES_AFTER_DISCONNECT_MS = 700;

const probe = createLivenessProbe(connection, (connected) => {
  if (connected) sendSettings();
  if (connected === page.connected) return; // a frame was quicker
  page.connected = connected;
  // A box that is back shows its last picture, or after a restart none: it may have missed a colour.
  changed(connected ? 'now' : 'same');
  myToast(connected ? '投影已重新连接' : '与投影失去连接，请检查投影电源与 Wi-Fi');
});

const remote = createPassthrough({ connection, inCalibration: () => inCalibration(page), onKey });

export function openProjectorControlPage(): void {
  const { session } = beadingRun;
  if (!session) {
    myToast('图纸数据未就绪，请先在创作页生成并进入拼豆');
    return;
  }
  beginProjection(session, showPage);
  notePageOpen();
  if (page.connected) probe.startConnectionProbe();
  else probe.stopConnectionProbe();
  openLayer('pcPage');
  sendSettings();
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
  if (page.showTips) page.showTips = false;
  else if (page.showMenu) page.showMenu = false;
  else if (page.activePanel) closePanel();
  else closeProjectorControlPage();
  changed('same');
  return true;
}

function onDisconnect(): void {
  if (!confirm('断开后需重新扫码才能投影，确定断开？')) return;
  remote.stopWatchdog(); // while the box can still be told
  probe.stopConnectionProbe();
  forgetConnection();
  assign(connection, { notifyUrl: '', frameUrl: '', token: '' });
  page.connected = false;
  changed('same');
  myToast('已断开');
  setTimeout(closeProjectorControlPage, CLOSES_AFTER_DISCONNECT_MS);
}

function showPanel(panel: Panel | null): void {
  page.activePanel = panel;
  changed('now');
  remote.watchdogTimer();
}

const onTab = (panel: Panel): void => showPanel(page.activePanel === panel ? null : panel);

function closePanel(): void {
  if (inCalibration(page)) persistProjCalib();
  showPanel(null);
}

function calibDone(): void {
  persistProjCalib();
  remote.setKeyPassthrough(true);
  showPanel(null);
  myToast('校准完成，开始拼豆');
}

function onKey(key: RemoteKey): void {
  if (inCalibration(page)) {
    if (key === 'ok') pickNextPoint();
    else if (key !== 'back') pointMove(key);
    else {
      closePanel();
      myToast('校准已保存');
    }
    return;
  }
  const actions: Record<RemoteKey, () => unknown> = {
    up: previousColour,
    down: nextColour,
    left: () => turnPattern(-1),
    right: () => turnPattern(1),
    ok: finishColour,
    back: () => ask(ProjectorBoxProtocol.leavePicture(connection)),
  };
  actions[key]();
}

function showPage(): void {
  render(
    html`
      ${connectionBar()}${quickBar()}${sortBar()}${colourRows()}${tabBar()}
      ${page.showMenu ? menu(onDisconnect) : ''}
      ${page.activePanel ? panelSheet(page.activePanel) : ''}
      ${page.showTips ? tipsLayer() : ''}`,
    byId('pcPage', HTMLElement),
  );
}

function connectionBar(): TemplateResult {
  const toggleMenu = () => {
    page.showMenu = !page.showMenu;
    changed('same');
  };
  return html`
    <header class="conn">
      <button class="back" @click=${closeProjectorControlPage}><i class="ico ico-back">‹</i> 返回</button>
      <button class="state num ${page.connected ? '' : 'lost'}" @click=${toggleMenu}>
        <b>${page.connected ? '投影' : '未连接'}<i class="ico ico-more">···</i></b>${page.connected ? connection.ip : ''}
      </button>
    </header>`;
}

function tabBar(): TemplateResult {
  const tab = (panel: Panel, icon: string, sign: string, name: string, note = '') => {
    const isOn = page.activePanel === panel;
    return html`
      <button class="tool ${isOn ? 'on' : ''}" aria-pressed=${isOn} @click=${() => onTab(panel)}>
        <i class="ico ${icon}">${sign}</i>${name}${note && html`<small>${note}</small>`}
      </button>`;
  };
  return html`
    <nav class="tools panels">
      ${tab('brightness', 'ico-light', '☼', '亮度', `亮度 ${page.brightness}`)}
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
    <div class="mask panel active" @click=${onTapBeside(closePanel)}>
      <section class="sheet ${panel}">${panels[panel]()}</section>
    </div>`;
}

function brightnessPanel(): TemplateResult {
  const onBrightChange = (brightness: number) => {
    page.brightness = brightness;
    changed('soon');
    sendSettings();
  };
  return html`
    <h2>亮度 <span class="num">${page.brightness}</span></h2>
    <div class="ends">
      <i class="ico ico-light small">☀</i>
      ${slider('亮度', { min: 1, max: 10, step: 1 }, page.brightness, onBrightChange)}
      <i class="ico ico-light">☀</i>
    </div>
    <p class="soft">投影太亮会让浅色豆子看不出区别，太暗则看不清格子。</p>`;
}
