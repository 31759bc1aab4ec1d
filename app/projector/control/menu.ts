import { html, type TemplateResult } from 'lit-html';
import { myToast } from '../../shell/feedback.ts';
import { ProjectorBoxProtocol } from '../protocol.ts';
import { resetPicture } from './calibration.ts';
import { ask, changed, connection, page, project } from './projection.ts';

function hide(): void {
  page.showMenu = false;
  changed('same');
}

async function onReProject(): Promise<void> {
  const sent = await project('frame');
  if (sent !== null) myToast(sent ? '已重新投影' : '重新投影失败：投影未响应');
}

function showTips(): void {
  page.showTips = true;
  changed('same');
}

async function onClearScreen(): Promise<void> {
  const cleared = await project('black');
  if (cleared !== null) myToast(cleared ? '已清屏，投影回待机' : '清屏失败：投影未响应');
}

async function onResetProjector(): Promise<void> {
  const done = await ask(ProjectorBoxProtocol.reset(connection));
  if (done) resetPicture();
  myToast(done ? '投影已重置：旋转/缩放/平移/梯形校正全部归零' : '重置失败：投影未响应');
}

export function menu(onDisconnect: () => void): TemplateResult {
  const item = (text: string, action: () => unknown, look = '') => {
    const choose = () => {
      hide();
      action();
    };
    return html`<button class="row ${look}" @click=${choose}>${text}</button>`;
  };
  const withBox = (action: () => unknown) => () => (connection.frameUrl ? action() : myToast('未连接投影'));
  return html`
    <div class="mask menu active" @click=${hide}>
      <div class="list">
        ${item('重新投影', withBox(onReProject))}
        ${item('投影提示文字', showTips)}
        ${item('清屏回待机', withBox(onClearScreen))}
        ${item('重置投影画面（旋转/缩放）', withBox(onResetProjector))}
        ${item('断开连接', onDisconnect, 'miss')}
      </div>
    </div>`;
}
