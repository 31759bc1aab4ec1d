import { editor, markChanged } from '../canvas/state.ts';
import type { Picture } from '../shell/picture.ts';
import { services } from '../shell/services.ts';
import type { RecognitionResult } from './answer.ts';
import { applyOwnReading, applyReading } from './apply.ts';
import { coloursOfList } from './build-pattern.ts';
import { openCheckGrid, startCheckGrid } from './check-grid/check-grid.ts';
import { openColourCheck, startColourCheck } from './colour-check/colour-check.ts';
import { sendFoundLattice } from './feedback/feedback.ts';
import { type OwnReading, openManualAlign, startManualRoad } from './manual/flow.ts';
import { openReadFailPage, startReadFail } from './read-fail/read-fail.ts';
import { readChartAt, readChartFromAlbum } from './request.ts';
import { failureText, listNotice, noticeText, routeOf } from './route.ts';
import { chartPicture, recognition } from './session.ts';
import { startShareLink } from './share-link/share-link.ts';

/**
 * The road from a chart's picture to a checked pattern. Its screens know nothing of each other: each tells what the
 * user chose, and this file alone knows what comes next.
 */
export const pickChart = (): void => readChartFromAlbum(WAITING);

const WAITING = { answered: onAnswer, left: () => services.openChartSource?.() };

function onAnswer(result: RecognitionResult): void {
  const route = routeOf(result);
  if (route === 'failed') {
    alert(failureText(result));
    // An answer without its reader's version comes from a phone that reached none: the picture isn't to blame.
    services.openChartSource?.({ afterFailure: result.ver !== undefined });
    return;
  }
  if (route === 'read-fail') {
    openReadFailPage(result);
    return;
  }
  if (route === 'colour-list') {
    const notice = listNotice(result);
    if (notice) alert(notice);
    services.openBeadList?.(coloursOfList(result));
    return;
  }
  if (route !== 'partial-review') {
    const notice = noticeText(result);
    if (notice) alert(notice);
  }
  if (route === 'apply') apply(result);
  else openCheckGrid(result, false);
}

function apply(result: RecognitionResult): void {
  if (applyReading(result)) openColourCheck();
  else services.openChartSource?.({ afterFailure: true });
}

/** A lattice that was laid by hand is work which nobody wants to do twice: what came of it is kept. */
function applyAligned(result: RecognitionResult): void {
  if (!applyReading(result)) return;
  markChanged({ isWork: true });
  openColourCheck();
}

function applyOwn(reading: OwnReading): void {
  applyOwnReading(reading);
  markChanged({ isWork: true });
  openColourCheck();
}

function onLatticeConfirmed(result: RecognitionResult, chart: Picture | null, wasApplied: boolean): void {
  if (wasApplied && recognition.appliedPattern === editor.currentPixelData) {
    // The pattern on the canvas came from this very result and holds the user's corrections.
    recognition.applied = result;
    openColourCheck();
    return;
  }
  apply(result);
  // Afterwards, so that the uploaded picture counts for this chart and not for the one before.
  if (result.canReviewPartial !== true) sendFoundLattice(result, chart);
}

/** Unread cells can only be judged by the picture; everything else can go on without it. */
function onPictureLost(result: RecognitionResult): void {
  if (result.canReviewPartial === true) openReadFailPage(result);
  else apply(result);
}

function backFromColours(): void {
  const applied = recognition.applied;
  recognition.applied = null;
  if (applied && recognition.chartUri) openCheckGrid(applied, true);
}

/** Goes on with the same chart on the manual road; without it, with another one. */
async function alignByHand(): Promise<void> {
  const uri = recognition.chartUri;
  if (uri && (await alignPicture(uri))) return;
  if (uri) alert('图片加载失败，请重新选择图片');
  pickChart();
}

async function alignPicture(uri: string): Promise<boolean> {
  const chart = await chartPicture(uri);
  if (chart) await openManualAlign(chart, uri);
  return chart !== null;
}

async function readSharedChart(uri: string): Promise<void> {
  if (window.RecognizeBridge?.isReady?.()) readChartAt(uri, WAITING);
  else if (!(await alignPicture(uri))) alert('图片加载失败');
}

export function startRecognition(): void {
  const otherWays = { retake: pickChart, alignByHand };
  startCheckGrid({ ...otherWays, confirm: onLatticeConfirmed, pictureLost: onPictureLost });
  startColourCheck({ back: backFromColours });
  startReadFail(otherWays);
  startManualRoad({ apply: applyAligned, applyOwn });
  startShareLink({ picked: readSharedChart });
}
