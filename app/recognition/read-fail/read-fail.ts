import { inBodyState } from '../../shell/body-state.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { myToast } from '../../shell/feedback.ts';
import { closeLayer, isLayerOpen, openLayer } from '../../shell/layers.ts';
import { services } from '../../shell/services.ts';
import type { FeedbackReply, RecognitionResult } from '../answer.ts';
import { isTrainingRefused, rememberUpload, uploadFeedback } from '../feedback/feedback.ts';
import { readFailRecord } from '../feedback/records.ts';
import { recognition } from '../session.ts';

const SUBMIT = '回传这张图，帮我们改进识别';
const submitButton = () => byId('rfSubmit', HTMLButtonElement);

let shown: RecognitionResult | null = null;

/** Says frankly that a chart could not be read, and offers what can still be done with it. */
export function openReadFailPage(result: RecognitionResult): void {
  shown = result;
  byId('rfStat', HTMLElement).textContent = unreadText(result);
  setSubmit(true, SUBMIT);
  openLayer('readFailPage');
  console.info('[readfail]', result.cellReader, unreadText(result));
}

function unreadText({ cols, rows, unreadN = 0 }: RecognitionResult): string {
  if (!cols || !rows) return `${unreadN} 格读不出来`;
  const total = cols * rows;
  return `${cols}×${rows} 共 ${total} 格，其中 ${unreadN} 格（约 ${Math.round((unreadN * 100) / total)}%）读不出来`;
}

function closeReadFailPage(): void {
  closeLayer('readFailPage');
}

/** The page's way back; false when it isn't open. */
export function stepReadFailBack(): boolean {
  if (!isLayerOpen('readFailPage')) return false;
  closeReadFailPage();
  // Nothing was applied, so a canvas underneath shows an earlier pattern.
  if (inBodyState('has-canvas')) services.exitEditorToHome?.(false);
  return true;
}

function setSubmit(enabled: boolean, text: string): void {
  submitButton().disabled = !enabled;
  submitButton().textContent = text;
}

async function submitChart(): Promise<void> {
  const result = shown;
  const uri = recognition.chartUri;
  if (!result) return myToast('没有可回传的识别结果');
  if (!uri) return myToast('原图已失效，请重新选择图片');
  if (isTrainingRefused()) return myToast('你已关闭数据回传，无法提交');
  if (!window.RecognizeBridge?.uploadFeedback) return myToast('当前版本不支持回传');

  setSubmit(false, '正在回传…');
  try {
    const reply = await uploadFeedback(uri, readFailRecord(result), '__fbOnReadFail');
    // A late reply says nothing about the chart that is shown by now.
    if (shown === result) showReply(uri, reply);
  } catch {
    setSubmit(true, SUBMIT);
    myToast('回传失败，请检查网络后重试');
  }
}

function showReply(uri: string, reply: FeedbackReply | null): void {
  if (reply?.ok) {
    rememberUpload(uri, reply);
    setSubmit(false, '已回传，谢谢你 ✓');
    myToast('已回传，这张图会用来改进识别');
  } else {
    setSubmit(true, SUBMIT);
    myToast(`回传失败：${reply?.reason || reply?.message || '未知错误'}`);
  }
}

export function startReadFail(road: { retake(): void; alignByHand(): void }): void {
  onPress('rfBack', stepReadFailBack);
  onPress('rfSubmit', submitChart);
  onPress('rfRetake', () => {
    closeReadFailPage();
    road.retake();
  });
  onPress('rfManual', () => {
    closeReadFailPage();
    road.alignByHand();
  });
}
