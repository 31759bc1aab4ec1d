import { html, type TemplateResult } from 'lit-html';
import { myToast } from '../../shell/feedback.ts';
import { ProjectorBoxProtocol } from '../protocol.ts';
import { ask, CONN, changed, projectBlack, S } from './projection.ts';

const NOT_CONNECTED = '未连接投影';

/** The menu closes with every choice. */
function hide(): void {
  S.showMenu = false;
  changed('same');
}

function onReProject(): void {
  hide();
  changed('now');
  myToast(CONN.frameUrl ? '已重新投影' : NOT_CONNECTED);
}

function showTips(): void {
  S.showTips = true;
  hide();
}

async function onClearScreen(): Promise<void> {
  hide();
  if (!CONN.frameUrl) {
    myToast(NOT_CONNECTED);
    return;
  }
  const cleared = await projectBlack();
  if (cleared !== null) myToast(cleared ? '已清屏，投影回待机' : '清屏失败：投影未响应');
}

async function onResetProjector(): Promise<void> {
  hide();
  if (!CONN.frameUrl) {
    myToast(NOT_CONNECTED);
    return;
  }
  const done = await ask(ProjectorBoxProtocol.reset(CONN));
  myToast(done ? '投影已重置：旋转/缩放/平移/梯形校正全部归零' : '重置失败：投影未响应');
}

export function menu(onDisconnect: () => void): TemplateResult {
  const item = (text: string, action: () => unknown, look = '') => html`
    <button class="row ${look}" @click=${action}>${text}</button>`;
  const disconnect = () => {
    hide();
    onDisconnect();
  };
  return html`
    <div class="mask menu open" @click=${hide}>
      <div class="list">
        ${item('重新投影', onReProject)}
        ${item('投影提示文字', showTips)}
        ${item('清屏回待机', onClearScreen)}
        ${item('重置投影画面（旋转/缩放）', onResetProjector)}
        ${item('断开连接', disconnect, 'miss')}
      </div>
    </div>`;
}
