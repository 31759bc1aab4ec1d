import { html, render } from 'lit-html';
import { byId } from '../shell/dom.ts';
import { hideLoading, setLoadingBar, setLoadingText, showLoading } from '../shell/loading.ts';
import { answerNative, readAnswer } from '../shell/native.ts';
import { RecognitionProgress, RecognitionResult } from './answer.ts';
import { markRecognitionTiming, readsOnDevice } from './bridge.ts';
import { advanceBar, BAR_START, STEPS, stepOf } from './progress.ts';
import { recognition } from './session.ts';

type OnAnswer = (result: RecognitionResult) => void;

const BAR_TICK_MS = 500;
let barTimer: ReturnType<typeof setInterval> | undefined;

/** Reads a chart that the user picks from the album. */
export function readChartFromAlbum(onAnswer: OnAnswer): void {
  showLoading('请选择图纸图片…');
  // Looked up at each call: the shell may have put its own picker in place of the app's.
  window.openAlbumPicker?.((uri) => {
    if (uri) cloudRecognizeWithUri(uri, onAnswer);
    else hideLoading();
  });
}

/** Reads the chart at a file address. The shell decides whether the phone or the cloud does it. */
export function cloudRecognizeWithUri(uri: string, onAnswer: OnAnswer): void {
  const isOnDevice = readsOnDevice();
  showLoading(isOnDevice ? '本机识别启动中…' : '正在上传图片…');
  timeline.reset();
  startBar(isOnDevice);
  recognition.lastRecognizeUri = uri;

  answerNative('__onRecognizeResult', (answer) => {
    markRecognitionTiming('resultJs');
    const result = readAnswer(RecognitionResult, answer) ?? { ok: false, reason: 'bad_response' };
    markRecognitionTiming('resultParsed');
    endLoading(result);
    onAnswer(result);
  });
  answerNative('__onRecognizeProgress', (event) => {
    const progress = readAnswer(RecognitionProgress, event);
    if (progress) showProgress(progress);
  });
  markRecognitionTiming('bridgeCall');
  const bridge = window.RecognizeBridge;
  if (bridge?.uploadAndRecognizeOnDevice) {
    bridge.uploadAndRecognizeOnDevice(uri, '__onRecognizeProgress', '__onRecognizeResult');
  } else bridge?.uploadAndRecognize?.(uri, '__onRecognizeResult');
}

function startBar(isOnDevice: boolean): void {
  let bar = BAR_START;
  setLoadingBar(bar.percent);
  clearInterval(barTimer);
  barTimer = setInterval(() => {
    const next = advanceBar(bar);
    if (bar.isUploading && !next.isUploading && !isOnDevice) setLoadingText('云端识别中（约 10~30 秒）…');
    bar = next;
    setLoadingBar(bar.percent);
  }, BAR_TICK_MS);
}

function showProgress(progress: RecognitionProgress): void {
  timeline.stage(progress);
  const { stage, done, total = 0 } = progress;
  if (stage === 'read' && total > 0) setLoadingText(`逐格读码 ${done}/${total}`);
  else if (stage === 'fallback') setLoadingText('本地未拿下，转云端识别…');
}

let reached = -1;

/** The steps of the reading under the bar. It never goes back: stages may be reported late or twice. */
const timeline = {
  reset(): void {
    reached = -1;
    render(null, byId('loadingSteps', HTMLElement));
  },
  stage({ stage, done, total = 0 }: RecognitionProgress): void {
    if (!stage) return;
    reached = Math.max(reached, stepOf(stage));
    if (reached < 0) return;
    const row = ({ name }: { name: string }, step: number) => {
      const [state, mark] = step < reached ? ['done', '✓'] : step === reached ? ['now', '▸'] : ['', '·'];
      const cells =
        step === STEPS.length - 1 && stage === 'read' && total > 0
          ? html`<span class="soft num">${done}/${total} 格</span>`
          : null;
      return html`<div class="step ${state}"><i>${mark}</i>${name}${cells}</div>`;
    };
    render(STEPS.map(row), byId('loadingSteps', HTMLElement));
  },
};

function endLoading(result: RecognitionResult): void {
  clearInterval(barTimer);
  setLoadingBar(100);
  hideLoading();
  setTimeout(() => setLoadingBar(null), 400);
  if (result.localFp && result.imgFp && result.localFp !== result.imgFp) {
    console.warn(`[recognize] 指纹不一致 local=${result.localFp} cloud=${result.imgFp}`);
  }
}
