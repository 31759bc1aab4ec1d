/*
 * Builds the feedback and about sheets, and supplies the version text that the settings show as
 * well. Both sheets offer the same contact address, to be mailed or, in the feedback sheet,
 * copied.
 */
import { html } from 'lit-html';
import { CONTACT, PRIVACY_PAGE, TERMS_PAGE } from '../../shell/cloud.ts';
import { byId } from '../../shell/dom.ts';
import { closeMyOverlay, myToast, openSheet, sheetTitle } from '../../shell/feedback.ts';
import { copyToClipboard } from '../copy.ts';
import { openDocument } from '../documents/documents.ts';

const mailLink = () => html`<a href="mailto:${CONTACT}">${CONTACT}</a>`;

/** The installed app's version; a plain browser has none. */
export const appVersion = (): string => byId('appVersionLabel', HTMLElement).textContent || '网页版';

/**
 * A failed copy comes back as false and not as an error, so either outcome ends in a toast.
 */
async function copyText(text: string): Promise<void> {
  myToast((await copyToClipboard(text)) ? `已复制：${text}` : '复制失败，请手动复制');
}

export function openFeedback(): void {
  openSheet(html`
    ${sheetTitle('意见反馈', closeMyOverlay)}
    <p>遇到问题或想提建议？欢迎联系我们：<br>${mailLink()}</p>
    <button class="btn go" @click=${() => copyText(CONTACT)}>复制邮箱</button>`);
}

/**
 * The document buttons needn't close this sheet, because `openDocument` does so before it shows
 * its own layer.
 */
export function openAbout(): void {
  openSheet(html`
    ${sheetTitle('关于我们', closeMyOverlay)}
    <p><b>Muvora</b>（${appVersion()}）</p>
    <p>把图案实时投影到拼豆板上，跟着光一颗颗拼，告别对着坐标数数的痛苦。</p>
    <p class="soft">商务 / 合作：${mailLink()}</p>
    <div class="links">
      <button class="btn quiet" @click=${() => openDocument(PRIVACY_PAGE, '隐私政策')}>隐私政策</button>
      <button class="btn quiet" @click=${() => openDocument(TERMS_PAGE, '用户协议')}>用户协议</button>
    </div>`);
}
