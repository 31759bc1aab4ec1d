import { beadingRun, leaveBeading } from '../canvas/beading-run.ts';
import { editor, getCurrentPixelData } from '../canvas/state.ts';
import type { BeadingOptions } from '../pattern/beading.ts';
import { assign } from '../shell/assign.ts';
import { onPress, onSinglePress } from '../shell/dom.ts';
import { myToast } from '../shell/feedback.ts';
import { closeLayer, openLayer } from '../shell/layers.ts';
import { afterDrawing } from '../shell/pace.ts';
import { services } from '../shell/services.ts';
import { showClock, stopClock, toggleTimer, updateBars } from './bars.ts';
import { fitBoard, sizeBoard, startBoard } from './board.ts';
import { mirrorGeometry } from './board-geometry.ts';
import { allDone, finishColour, stepColour } from './flow.ts';
import { bindGestures } from './gestures.ts';
import { keepProgress, keepQuietly, startKeepingProgress } from './save.ts';
import { applyProgress, beginGuide, createSession, guideState } from './session.ts';
import { loadSettings, startSettingsPage, stopEyeTimer } from './settings-page.ts';
import { change, closeGuideSheet, openGuideSheet, startSheets } from './sheets.ts';
import { showSummary, startSummary } from './summary.ts';

/** Opens the guide on the current pattern, with its beading as it was left. */
function openBeadingPage(placement: BeadingOptions = {}): void {
  const pattern = getCurrentPixelData();
  if (!pattern?.cols) {
    myToast('请先生成拼豆画');
    return;
  }
  stopClock();
  const session = createSession(pattern, placement);
  beadingRun.session = session;
  const { kept } = beadingRun;
  if (kept?.pattern !== pattern || kept.version !== editor.version) beadingRun.kept = null;
  const { ts = null, progress } = beadingRun.kept ?? {};
  beadingRun.drawingTs = ts;
  beginGuide(session);
  if (progress) applyProgress(guideState, progress);
  showClock();
  closeLayer('bdSummary');
  closeLayer('bdSettingsPage');
  closeGuideSheet();
  openLayer('bdPage');
  loadSettings();
  updateBars();
  // The page has its size only once it is laid out.
  requestAnimationFrame(() => {
    sizeBoard();
    fitBoard();
  });
}

function closeBeadingPage(): void {
  closeLayer('bdSummary');
  closeLayer('bdSettingsPage');
  closeGuideSheet();
  closeLayer('bdPage');
  stopEyeTimer();
  stopClock();
  services.stopWaitingForProjector?.();
}

export function exitBeadingPage(): void {
  if (!keepProgress() && !confirm('拼豆进度没有保存，离开后可能丢失。仍要离开吗？')) return;
  closeBeadingPage();
  leaveBeading();
}

function mirrorBoard(): void {
  change(() => mirrorGeometry(guideState));
  myToast(guideState.mirrored ? '已水平镜像' : '已水平镜像（已翻回）');
}

function compare(): void {
  if (editor.sourceImage) change(() => (guideState.compare = !guideState.compare));
  else myToast('没有可用的原图（请从创作页进入拼豆）');
}

function pressDone(): void {
  if (allDone(guideState)) {
    showSummary();
    return;
  }
  change(() => finishColour(guideState));
  afterDrawing(keepQuietly);
}

const nextCountMode = () => {
  guideState.countMode = ([1, 2, 0] as const)[guideState.countMode];
};

export function startBeadingGuide(): void {
  onPress('bdBack', exitBeadingPage);
  onPress('bdCodeBtn', () => change(() => (guideState.showCode = !guideState.showCode)));
  onPress('bdCountBtn', () => change(nextCountMode));
  onPress('bdMirrorBtn', mirrorBoard);
  onPress('bdGuideBtn', () => openGuideSheet('bdSheetGuide'));
  onPress('bdCmpBtn', compare);
  onPress('bdBlockBtn', () => openGuideSheet('bdSheetBlock'));
  onPress('bdMarkBtn', () => openGuideSheet('bdSheetMark'));
  onPress('bdMoreBtn', () => openGuideSheet('bdSheetMore'));
  onPress('bdTimerBtn', toggleTimer);
  onPress('bdPrevColor', () => change(() => stepColour(guideState, -1)));
  onPress('bdNextColor', () => change(() => stepColour(guideState, 1)));
  onPress('bdSwatchBtn', () => openGuideSheet('bdSheetB1'));
  onSinglePress('bdDone', pressDone);
  onPress('bdFlat', () => services.projectBeading?.());
  startBoard();
  startSheets();
  startSummary();
  startSettingsPage();
  bindGestures();
  startKeepingProgress();
  assign(services, { openBeadingPage });
}
