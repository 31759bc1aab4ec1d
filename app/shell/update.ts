import { html } from 'lit-html';
import * as v from 'valibot';
import { findById } from './dom.ts';
import { closeMyOverlay, myToast, openSheet, sheetTitle } from './feedback.ts';
import { maybe } from './lenient.ts';
import { answerNative } from './native.ts';
import { services } from './services.ts';
import { readText, writeText } from './storage.ts';

const SKIPPED = 'zqlt_ota_skip';
const FIRST_CHECK_AFTER_MS = 3000;

const text = maybe(v.string());
const flag = maybe(v.boolean());
const CheckReply = v.object({
  hasUpdate: flag,
  error: text,
  versionCode: v.fallback(v.pipe(v.union([v.number(), v.string()]), v.transform(String)), ''),
  versionName: text,
  changelog: text,
  forceUpdate: flag,
});
type CheckReply = v.InferOutput<typeof CheckReply>;

const DownloadEvent = v.object({ type: text, pct: v.fallback(v.number(), 0), msg: text });

let otaDownloading = false;

/** Looks for a newer build. A check that nobody asked for is silent unless it finds one worth showing. */
function checkOtaUpdate(manual: boolean): void {
  const say = (message: string) => manual && myToast(message);
  if (!window.OtaBridge?.check) {
    say('当前环境不支持检查更新');
    return;
  }
  say('正在检查更新…');
  answerNative('__onOtaCheck', (raw) => {
    const reply = v.parse(CheckReply, Object(raw));
    if (!reply.hasUpdate) say(reply.error ? `检查失败：${reply.error}` : '已是最新版本');
    else if (manual || reply.forceUpdate || readText(SKIPPED) !== reply.versionCode) offerUpdate(reply);
  });
  window.OtaBridge.check('__onOtaCheck');
}

function offerUpdate({ versionName, versionCode, changelog, forceUpdate }: CheckReply): void {
  const putAside = () => {
    writeText(SKIPPED, versionCode);
    closeMyOverlay();
  };
  openSheet(html`
    ${sheetTitle('发现新版本', forceUpdate ? undefined : putAside)}
    <p>新版本 <b>v${versionName || '1.0'} (${versionCode})</b></p>
    ${changelog && html`<p class="body soft changelog">${changelog}</p>`}
    <button class="btn go" @click=${download}>立即下载安装</button>
    ${forceUpdate ? '' : html`<button class="btn quiet" @click=${putAside}>暂不</button>`}`);
}

function download(): void {
  if (otaDownloading || !window.OtaBridge) return;
  otaDownloading = true;
  openSheet(html`
    ${sheetTitle('正在下载新版本')}
    <p id="otaText">准备下载…</p>
    <div id="otaBar" class="progress"></div>`);
  answerNative('__onOtaDownload', (raw) => {
    const event = v.parse(DownloadEvent, Object(raw));
    if (event.type === 'progress') {
      showDownload(`下载中 ${event.pct}%`, event.pct);
      return;
    }
    otaDownloading = false;
    if (event.type === 'done') showDownload('下载完成，即将打开安装界面…', 100);
    else if (event.type === 'needPermission') {
      showDownload('请在系统设置中允许本应用安装未知应用，返回后再点「检查更新」重试');
    } else showDownload(`更新失败：${event.msg || '未知错误'}`);
  });
  window.OtaBridge.downloadAndInstall('__onOtaDownload');
}

/** The sheet may have been closed or hold something else by now; the download goes on all the same. */
function showDownload(message: string, percent?: number): void {
  const line = findById('otaText', HTMLElement);
  if (line) line.textContent = message;
  if (percent !== undefined) findById('otaBar', HTMLElement)?.style.setProperty('--p', `${percent}%`);
}

export function startUpdate(): void {
  services.checkOtaUpdate = checkOtaUpdate;
  setTimeout(() => checkOtaUpdate(false), FIRST_CHECK_AFTER_MS);
}
