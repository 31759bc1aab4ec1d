/*
 * Lets the user report the pattern shown on the detail page. Opening resets the reason, the texts
 * and the last error; submitting sends them with the pattern's id and either closes the sheet with
 * a thank-you or shows the fault and keeps the input for another try.
 */
import { render } from 'lit-html';
import { CONTACT } from '../../shell/cloud.ts';
import { chip } from '../../shell/controls.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { communityCall } from '../../shell/gateway.ts';
import { closeLayer, closeOnTapBeside, openLayer } from '../../shell/layers.ts';
import { detail } from '../detail/detail.ts';

const REASONS = { infringe: '侵权', illegal: '违法违规', other: '其它' };
type Reason = keyof typeof REASONS;

let reason: Reason = 'infringe';

function openReport(): void {
  // The report needs the pattern's id, which is there once the detail has loaded.
  if (!detail.item) {
    myToast('图纸加载中，请稍候');
    return;
  }
  // Also draws the chips, so the sheet doesn't open with the last report's reason.
  choose('infringe');
  byId('cmlrDetail', HTMLTextAreaElement).value = '';
  byId('cmlrContact', HTMLInputElement).value = '';
  byId('cmlrErr', HTMLElement).textContent = '';
  openLayer('cmlrMask');
}

const closeReport = (): void => closeLayer('cmlrMask');

function choose(chosen: Reason): void {
  reason = chosen;
  const reasons = Object.entries(REASONS).map(([key, label]) =>
    chip(label, key === reason, () => choose(key as Reason)),
  );
  render(reasons, byId('cmlrReasons', HTMLElement));
}

async function submit(): Promise<void> {
  // Held from the start, because `detail.item` may change while the request is under way.
  const { item } = detail;
  if (!item) {
    closeReport();
    return;
  }
  const button = byId('cmlrSubmit', HTMLButtonElement);
  button.disabled = true;
  button.textContent = '提交中…';
  const { code, message } = await communityCall('report', {
    id: item.id,
    reason,
    detail: byId('cmlrDetail', HTMLTextAreaElement).value.trim(),
    contact: byId('cmlrContact', HTMLInputElement).value.trim(),
  });
  // Enabled again after success too, since the same button serves the next report.
  button.disabled = false;
  button.textContent = '提交举报';
  if (code === 0) {
    // Another pattern may be shown by now, with a report of its own.
    if (detail.item?.id === item.id) closeReport();
    myToast(`${message || '举报已提交，感谢反馈'}；如有凭证请发 ${CONTACT}`);
  } else byId('cmlrErr', HTMLElement).textContent = message || '提交失败，请重试';
}

export function startReport(): void {
  onPress('cmldReport', openReport);
  onPress('cmlrCancel', closeReport);
  onPress('cmlrSubmit', submit);
  closeOnTapBeside('cmlrMask');
}
