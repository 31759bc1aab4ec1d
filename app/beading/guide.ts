import { type BeadingOptions, beadingRun, leaveBeading } from '../canvas/beading-run.ts';
import { editor, getCurrentPixelData } from '../canvas/state.ts';
import { onPress } from '../shell/dom.ts';
import { myToast } from '../shell/feedback.ts';
import { closeLayer, openLayer } from '../shell/layers.ts';
import { services } from '../shell/services.ts';
import { _bdToggleTimer, _bdUpdateUI, showClock, stopClock } from './bars.ts';
import { _bdFit, sizeBoard, startBoard } from './board.ts';
import { _bdMirrorGeometry } from './board-geometry.ts';
import { _bdAllDone, _bdStepColor, finishColor } from './flow.ts';
import { _bdBindGestures } from './gestures.ts';
import { keepProgress, startKeepingProgress } from './save.ts';
import { _bd, applyProgress, beginGuide, createSession } from './session.ts';
import { _bdStopEye, loadSettings, startSettingsPage } from './settings-page.ts';
import { change, closeBdSheet, openBdSheet, startSheets } from './sheets.ts';
import { _bdShowSummary, startSummary } from './summary.ts';

/** Opens the guide on the current pattern. */
export function openBeadingPage({ resume, ...placement }: BeadingOptions = {}): void {
  const pattern = getCurrentPixelData();
  if (!pattern?.gridW) {
    myToast('请先生成拼豆画');
    return;
  }
  stopClock();
  const session = createSession(pattern, placement);
  beadingRun.__beadingSession = session;
  beadingRun.__bdDrawingTs = resume?.ts ?? null;
  beginGuide(session);
  if (resume?.progress) applyProgress(_bd, resume.progress);
  showClock();
  closeLayer('bdSummary');
  closeLayer('bdSettingsPage');
  closeBdSheet();
  openLayer('bdPage');
  loadSettings();
  _bdUpdateUI();
  // The page has its size only once it is laid out.
  requestAnimationFrame(() => {
    sizeBoard();
    _bdFit();
  });
}

function closeBeadingPage(): void {
  closeLayer('bdSummary');
  closeLayer('bdSettingsPage');
  closeBdSheet();
  closeLayer('bdPage');
  _bdStopEye();
  stopClock();
}

export function exitBeadingPage(): void {
  keepProgress();
  closeBeadingPage();
  leaveBeading();
}

function _bdMirror(): void {
  change(() => _bdMirrorGeometry(_bd));
  myToast(_bd.mirrored ? '已水平镜像' : '已水平镜像（已翻回）');
}

function compare(): void {
  if (editor.sourceImage) change(() => (_bd.compare = !_bd.compare));
  else myToast('没有可用的原图（请从创作页进入拼豆）');
}

function _bdOnDone(): void {
  if (_bdAllDone(_bd)) _bdShowSummary();
  else change(() => finishColor(_bd));
}

const nextCountMode = () => {
  _bd.countMode = ([1, 2, 0] as const)[_bd.countMode];
};

export function startBeadingGuide(): void {
  onPress('bdBack', exitBeadingPage);
  onPress('bdCodeBtn', () => change(() => (_bd.showCode = !_bd.showCode)));
  onPress('bdCountBtn', () => change(nextCountMode));
  onPress('bdMirrorBtn', _bdMirror);
  onPress('bdGuideBtn', () => openBdSheet('bdSheetGuide'));
  onPress('bdCmpBtn', compare);
  onPress('bdBlockBtn', () => openBdSheet('bdSheetBlock'));
  onPress('bdMarkBtn', () => openBdSheet('bdSheetMark'));
  onPress('bdMoreBtn', () => openBdSheet('bdSheetMore'));
  onPress('bdTimerBtn', _bdToggleTimer);
  onPress('bdPrevColor', () => change(() => _bdStepColor(_bd, -1)));
  onPress('bdNextColor', () => change(() => _bdStepColor(_bd, 1)));
  onPress('bdSwatchBtn', () => openBdSheet('bdSheetB1'));
  onPress('bdDone', _bdOnDone);
  onPress('bdFlat', () => services.__bdEnterSameScreen?.());
  startBoard();
  startSheets();
  startSummary();
  startSettingsPage();
  _bdBindGestures();
  startKeepingProgress();
  Object.assign(services, { openBeadingPage });
}
