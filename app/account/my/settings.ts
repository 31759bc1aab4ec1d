/*
 * Shows the settings sheet and carries out what its rows ask for. The sheet is a picture of the
 * state at the moment it is drawn, so actions that change something shown here call `openSettings`
 * again. Rows for the password and for deleting the account appear only while somebody is signed
 * in.
 */
import { html } from 'lit-html';
import { PRIVACY_PAGE, TERMS_PAGE } from '../../shell/cloud.ts';
import { closeMyOverlay, myToast, openSheet, sheetTitle } from '../../shell/feedback.ts';
import { isLoggedIn } from '../../shell/login.ts';
import { services } from '../../shell/services.ts';
import { openAuth } from '../auth/auth.ts';
import { openDocument } from '../documents/documents.ts';
import { appVersion, openAbout } from './about.ts';
import { openDeletion } from './deletion.ts';
import { clearFavorites, readFavorites } from './favorites.ts';

/** A row that leads somewhere. */
const way = (label: string, go: () => unknown, warning = false) => html`
  <button class=${warning ? 'row bad' : 'row'} @click=${go}>${label}<i class="ico ico-next"></i></button>`;

export function openSettings(): void {
  // While no service answers, this counts as taking part, because the negation of undefined is
  // true.
  const takesPart = !services.isTrainingRefused?.();
  openSheet(html`
    ${sheetTitle('设置', closeMyOverlay)}
    <div class="body settings">
      <h3 class="section">账号</h3>
      ${
        isLoggedIn()
          ? [way('修改密码', changePassword), way('注销账号', openDeletion, true)]
          : html`<div class="row">未登录<span class="soft">登录后同步图纸</span></div>`
      }
      <h3 class="section">通用</h3>
      ${way('检查更新', () => services.checkOtaUpdate?.(true))}
      <button class="row" @click=${emptyFavorites}>
        清除我的收藏<span class="soft num">${readFavorites().length} 件</span>
      </button>
      <h3 class="section">隐私</h3>
      <button class="row" role="switch" aria-checked=${takesPart} @click=${() => takePart(!takesPart)}>
        <span>改进自动识别<span class="soft">开启后，你确认过的图纸与修正结果将上传用于改进识别准确率</span></span>
        <i class=${takesPart ? 'switch on' : 'switch'}></i>
      </button>
      ${way('隐私政策', () => openDocument(PRIVACY_PAGE, '隐私政策'))}
      ${way('用户协议', () => openDocument(TERMS_PAGE, '用户协议'))}
      <h3 class="section">关于</h3>
      <button class="row" @click=${openAbout}>当前版本<span class="soft num">${appVersion()}</span></button>
    </div>`);
}

function changePassword(): void {
  // Closes the settings first, so that the form isn't opened together with this sheet.
  closeMyOverlay();
  openAuth('reset');
}

function emptyFavorites(): void {
  // The failure has already been told by `changeFavorites`, and a second toast would claim
  // success.
  if (!clearFavorites()) return;
  openSettings();
  myToast('已清空收藏');
}

/**
 * The service stores a refusal, the opposite of the switch. With the switch on, a press passes
 * false here and true to `refuseTraining`.
 */
function takePart(isWilling: boolean): void {
  services.refuseTraining?.(!isWilling);
  // Reads the choice back from the service, so the switch shows what it reports and not what was
  // pressed.
  openSettings();
}
