import { html, render } from 'lit-html';
import { byId } from '../shell/dom.ts';
import { hideLoading, setLoadingBar, setLoadingText, showLoading } from '../shell/loading.ts';
import { callbackFor, readAnswer } from '../shell/native.ts';
import { RecognitionProgress, RecognitionResult } from './answer.ts';
import { markRecognitionTiming, readsOnDevice } from './bridge.ts';
import { advanceBar, BAR_START, barAtCells, STEPS, stepOf } from './progress.ts';
import { chartPicture, recognition } from './session.ts';

/** Where the road goes on from the waiting. */
export interface Waiting {
  answered(result: RecognitionResult): void;
  /** The user has left, or picked nothing. */
  left(): void;
}

const BAR_TICK_MS = 500;
let barTimer: ReturnType<typeof setInterval> | undefined;

/** Reads a chart that the user picks from the album. */
export function readChartFromAlbum(waiting: Waiting): void {
  let isLeft = false;
  showLoading('请选择图纸图片…', () => {
    isLeft = true;
    waiting.left();
  });
  // Looked up at each call: the shell may have put its own picker in place of the app's.
  window.openAlbumPicker?.((uri) => {
    if (isLeft) return;
    if (uri) readChartAt(uri, waiting);
    else {
      hideLoading();
      waiting.left();
    }
  });
}

/** Reads the chart at a file address. The shell decides whether the phone or the cloud does it. */
export function readChartAt(uri: string, waiting: Waiting): void {
  const isOnDevice = readsOnDevice();
  const progress = callbackFor('__onRecognizeProgress', (event) =>
    showProgress(readAnswer(RecognitionProgress, event) ?? {}),
  );
  const result = callbackFor('__onRecognizeResult', (answer) => {
    markRecognitionTiming('resultJs');
    const read = readAnswer(RecognitionResult, answer) ?? { ok: false, reason: 'bad_response' };
    markRecognitionTiming('resultParsed');
    finish(read);
  });
  const stop = () => {
    progress.forget();
    result.forget();
    clearInterval(barTimer);
    setLoadingBar(null);
    timeline.clear();
  };
  const finish = (read: RecognitionResult) => {
    stop();
    hideLoading();
    compareFingerprints(read);
    waiting.answered(read);
  };

  showLoading(isOnDevice ? '本机识别启动中…' : '正在上传图片…', () => {
    stop();
    waiting.left();
  });
  startBar(isOnDevice);
  recognition.chartUri = uri;
  void chartPicture(uri);
  markRecognitionTiming('bridgeCall');
  try {
    const bridge = window.RecognizeBridge;
    if (bridge?.uploadAndRecognizeOnDevice) {
      timeline.reset();
      bridge.uploadAndRecognizeOnDevice(uri, progress.callback, result.callback);
    } else if (bridge?.uploadAndRecognize) bridge.uploadAndRecognize(uri, result.callback);
    else throw new Error('no recognition bridge');
  } catch (error) {
    console.warn('[recognize]', error);
    finish({ ok: false, reason: '识别服务连接失败' });
  }
}

let bar = BAR_START;

function startBar(isOnDevice: boolean): void {
  bar = BAR_START;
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
  if (stage === 'read' && total > 0) {
    setLoadingText(`逐格读码 ${done}/${total}`);
    bar = barAtCells(bar, done ?? 0, total);
  } else if (stage === 'fallback') setLoadingText('本地未拿下，转云端识别…');
}

let reached = 0;

/** The steps of the reading under the bar. It never goes back: stages may be reported late or twice. */
const timeline = {
  /** All steps are there from the start, so that the card keeps its height. */
  reset(): void {
    reached = 0;
    this.stage({});
  },
  clear: () => void render(null, byId('loadingSteps', HTMLElement)),
  stage({ stage = '', done, total = 0 }: RecognitionProgress): void {
    reached = Math.max(reached, stepOf(stage));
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

function compareFingerprints({ localFp, imgFp }: RecognitionResult): void {
  if (localFp && imgFp && localFp !== imgFp) {
    console.warn(`[recognize] 指纹不一致 local=${localFp} cloud=${imgFp}`);
  }
}
