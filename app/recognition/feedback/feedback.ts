import type { PixelData } from '../../pattern/types.ts';
import { myToast } from '../../shell/feedback.ts';
import { askShell } from '../../shell/native.ts';
import type { Picture } from '../../shell/picture.ts';
import { readText, writeText } from '../../shell/storage.ts';
import { installedVersion } from '../../shell/version.ts';
import { FeedbackReply, type RecognitionResult } from '../answer.ts';
import type { CheckBead } from '../check-beads.ts';
import type { ManualLattice, ManualRegion } from '../fitted-lattice.ts';
import { recognition } from '../session.ts';
import {
  cellFixes,
  contextOfManual,
  contextOfResult,
  type FeedbackContext,
  foundCropRecord,
  manualCropRecord,
} from './records.ts';

/**
 * While the user confirms and corrects a chart, the app quietly sends what it learns from that, so that the recogniser
 * can be trained with it. Nothing here ever holds up a screen.
 */
const OPT_OUT = 'fbOptOut';
/** The user's choice of this run holds even where it could not be stored. */
let optedOut: boolean | null = null;

export function isTrainingRefused(): boolean {
  return optedOut ?? readText(OPT_OUT) === '1';
}

export function refuseTraining(isRefused: boolean): void {
  optedOut = isRefused;
  writeText(OPT_OUT, isRefused ? '1' : '0');
  myToast(isRefused ? '已关闭：不再上传图纸与修正样本' : '已参与改进自动识别');
}

const empty = () => ({
  context: null as FeedbackContext | null,
  /** The chart's picture as it was uploaded already. */
  fileID: null as string | null,
  /** The colour check's buckets before the user's first correction, and the pattern they belong to. */
  baselineTag: '',
  baseline: new Map<number, string>(),
  sentFixes: '',
});
let chart = empty();

export function forgetChart(): void {
  chart = empty();
}

/** Before another pattern becomes current: nothing that was learnt on the last chart belongs to it. */
export function beginFeedbackOnChart(result: RecognitionResult | null): void {
  chart = empty();
  if (result) chart.context = contextOfResult(result, recognition.chartUri);
}

type ReplyName = '__fbOnGridcrop' | '__fbOnCellfix' | '__fbOnReadFail';
/** A reply that is lost on its way is waited for no longer. */
const LONGEST_WAIT_MS = 30_000;

/** Sends a record with the picture at an address ("" for none). Rejects when the shell can't take it. */
export async function uploadFeedback(
  uri: string,
  record: object,
  replyName: ReplyName,
): Promise<FeedbackReply | null> {
  const bridge = window.RecognizeBridge;
  if (!bridge?.uploadFeedback) throw new Error('no feedback bridge');
  const text = JSON.stringify({ ...record, ts: Date.now(), ver: appVersion() });
  const reply = askShell(replyName, FeedbackReply, (callback) =>
    bridge.uploadFeedback?.(uri, text, import.meta.env.VITE_FEEDBACK_CREDENTIAL ?? '', callback),
  );
  return Promise.race([reply, new Promise<null>((resolve) => setTimeout(resolve, LONGEST_WAIT_MS, null))]);
}

/** Sends a record nobody waits for. What goes wrong is only logged. */
async function sendQuietly(uri: string, record: object, replyName: ReplyName): Promise<void> {
  const sentFor = chart;
  try {
    const reply = await uploadFeedback(uri, record, replyName);
    if (reply?.ok) sentFor.fileID = reply.fileID ?? sentFor.fileID;
    else console.warn('[feedback]', replyName, reply?.reason ?? reply?.message);
  } catch (error) {
    console.warn('[feedback]', replyName, error);
  }
}

/** A picture that is uploaded already isn't sent again with the next record of the same chart. */
export function rememberUpload(uri: string, { fileID }: FeedbackReply): void {
  if (fileID && chart.context?.srcUri === uri) chart.fileID = fileID;
}

function appVersion(): string {
  const info = installedVersion();
  return info ? `apk-${info.versionName}(${info.versionCode})` : 'apk';
}

const mayUpload = (): boolean =>
  !isTrainingRefused() &&
  !!window.RecognizeBridge?.uploadFeedback &&
  window.RecognizeBridge.isReady?.() === true;

const DOUBLE_TAP_MS = 2000;
let lastCrop = Number.NEGATIVE_INFINITY;

function isDoubleTap(): boolean {
  const now = Date.now();
  if (now - lastCrop < DOUBLE_TAP_MS) return true;
  lastCrop = now;
  return false;
}

/** The lattice that was found and confirmed. */
export function sendFoundLattice(result: RecognitionResult, picture: Picture | null): void {
  if (isTrainingRefused() || isDoubleTap() || !mayUpload()) return;
  void sendQuietly(recognition.chartUri ?? '', foundCropRecord(result, picture), '__fbOnGridcrop');
}

/** The lattice that was fitted by hand. */
export function sendFittedLattice(lattice: ManualLattice, region: ManualRegion): void {
  // The chart has changed, whether or not a record goes out.
  chart = { ...empty(), context: contextOfManual(lattice, region) };
  if (isTrainingRefused() || isDoubleTap() || !mayUpload()) return;
  void sendQuietly(lattice.srcUri ?? '', manualCropRecord(lattice, region), '__fbOnGridcrop');
}

/** Keeps the buckets as the reader predicted them. Reopening the check on the same chart keeps the first ones. */
export function rememberPrediction(pattern: PixelData, beads: readonly CheckBead[]): void {
  const source = pattern.chart?.img ?? 'none';
  const tag = `${typeof source === 'string' ? source : 'held'}|${pattern.cols}x${pattern.rows}`;
  if (tag === chart.baselineTag) return;
  chart.baselineTag = tag;
  chart.baseline = new Map(beads.map(({ id, key }) => [id, key]));
  chart.sentFixes = '';
}

/** The cells that the user has corrected. */
export function sendCorrections(
  beads: readonly CheckBead[],
  picture: { width: number; height: number } | null,
): void {
  if (!mayUpload() || chart.baseline.size === 0) return;
  const { fixes, unread } = cellFixes(beads, chart.baseline);
  const fingerprint = `${JSON.stringify(fixes)}|${unread.join(',')}`;
  if ((fixes.length === 0 && unread.length === 0) || fingerprint === chart.sentFixes) return;
  chart.sentFixes = fingerprint;
  const { context, fileID } = chart;
  const record = {
    kind: 'cellfix',
    alignPath: context?.alignPath ?? 'manual',
    fileID,
    imgW: context?.imgW ?? picture?.width ?? null,
    imgH: context?.imgH ?? picture?.height ?? null,
    grid: context?.grid ?? null,
    legend: recognition.expected.size > 0 ? Object.fromEntries(recognition.expected) : null,
    cellReader: context?.cellReader ?? null,
    unread: unread.length > 0 ? unread : null,
    fixes,
  };
  void sendQuietly(fileID ? '' : (context?.srcUri ?? ''), record, '__fbOnCellfix');
}
