import { myToast } from '../shell/feedback.ts';

/** Links that would run in this page, or read from the phone, in place of leading out of the app. */
const KEPT_IN = ['javascript:', 'data:', 'vbscript:', 'file:', 'blob:'];

/** Opens a link in the phone's browser, or in the shop's own app. */
export function openOutside(link: string): void {
  if (!link) {
    alert('即将上架，敬请期待');
    return;
  }
  if (!URL.canParse(link) || KEPT_IN.includes(new URL(link).protocol)) {
    myToast('链接无法打开');
    return;
  }
  if (window.VezivBridge?.openUrl) window.VezivBridge.openUrl(link);
  else window.open(link, '_blank', 'noopener');
}
