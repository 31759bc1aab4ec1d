/*
 * Asks for the login password, has the cloud delete the account, and then signs this phone out.
 * Until the cloud answers with code 0 the login stays as it is, and faults appear in the sheet's
 * error line.
 */
import { html } from 'lit-html';
import { byId } from '../../shell/dom.ts';
import { closeMyOverlay, openSheet, sheetTitle } from '../../shell/feedback.ts';
import { authCall } from '../../shell/gateway.ts';
import { readToken } from '../../shell/login.ts';
import { signOut } from '../sign-out.ts';

export function openDeletion(): void {
  openSheet(html`
    ${sheetTitle('注销账号', closeMyOverlay)}
    <p class="bad">
      注销后账号将被永久删除，无法恢复；你发布到图纸库的图纸也会一起下架。保存在手机里的图纸和收藏不受影响。
    </p>
    <label class="name">
      请输入登录密码确认身份
      <input id="zqDelPwd" class="field" type="password" placeholder="登录密码">
    </label>
    <p id="zqDelErr" class="wrong" role="alert"></p>
    <div class="ends">
      <button class="btn" @click=${closeMyOverlay}>再想想</button>
      <button class="btn miss" @click=${deleteAccount}>确认注销</button>
    </div>`);
}

async function deleteAccount(): Promise<void> {
  const line = byId('zqDelErr', HTMLElement);
  // Read before the first wait, so what is sent is the password as it stood at the press.
  const password = byId('zqDelPwd', HTMLInputElement).value;
  const token = await readToken();
  if (!token || !password) {
    line.textContent = token ? '请输入登录密码' : '登录已失效，请重新登录后再注销';
    return;
  }
  line.textContent = '注销中…';
  const { code, message } = await authCall('deleteAccount', { token, password });
  // The sheet stays open with the password in it, ready for another try.
  if (code !== 0) {
    line.textContent = message || '注销失败，请重试';
    return;
  }
  closeMyOverlay();
  signOut('账号已注销');
}
